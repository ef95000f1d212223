#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quv::output {

/// The objects of a PDF file, numbered from 1 as they are added.
class PdfFile {
  public:
    std::size_t add(std::string body);
    /// Packed; `extra` are further entries of its dictionary.
    std::size_t add_stream(std::string_view data, std::string_view extra = {});
    /// A number whose object comes later.
    std::size_t reserve() { return add({}); }
    void put(std::size_t number, std::string body) { bodies_[number - 1] = std::move(body); }

    /// The whole file, whose catalogue is object 1.
    std::string finish() const;

  private:
    std::vector<std::string> bodies_;
};

/// "12 0 R"
std::string reference(std::size_t number);

}  // namespace quv::output
