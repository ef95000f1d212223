#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quv::output {

/// Builds a PDF file from objects. They are numbered from 1 in the order in which they are added.
class PdfFile {
  public:
    /// Adds an object and returns its number.
    std::size_t add(std::string body);
    /// Adds a compressed stream and returns its number. `extra` has further entries for the
    /// dictionary of the stream.
    std::size_t add_stream(std::string_view data, std::string_view extra = {});
    /// Returns the number for an object whose content `put` sets later.
    std::size_t reserve() { return add({}); }
    void put(std::size_t number, std::string body) { bodies_[number - 1] = std::move(body); }

    /// Returns the whole file. Object 1 must be its catalogue.
    std::string finish() const;

  private:
    std::vector<std::string> bodies_;
};

/// Returns how other objects refer to an object, such as "12 0 R".
std::string reference(std::size_t number);

}  // namespace quv::output
