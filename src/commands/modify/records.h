#pragma once

#include <cstdint>
#include <cstring>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

namespace quv::commands {

/// What objects are compared by: a row of plain words.
class Record {
  public:
    void add(std::uint64_t word) { words_.push_back(word); }
    void add(double number) {
        number += 0.0;  // the negative zero is zero
        std::uint64_t word;
        std::memcpy(&word, &number, sizeof word);
        words_.push_back(word);
    }
    void add(std::string_view text) {
        words_.push_back(text.size());
        const std::size_t first = words_.size();
        words_.resize(first + (text.size() + 7) / 8);
        if (!text.empty()) std::memcpy(words_.data() + first, text.data(), text.size());
    }
    void clear() { words_.clear(); }
    std::span<const std::uint64_t> words() const { return words_; }

  private:
    std::vector<std::uint64_t> words_;
};

/// For each of so many things the first that is like it, which may be itself; `none` for
/// those that `describe(record, i)` leaves out. It is called on all cores.
inline constexpr std::uint32_t none = ~0u;
std::vector<std::uint32_t> first_alike(std::size_t count,
                                       const std::function<bool(Record&, std::size_t)>& describe);

}  // namespace quv::commands
