#pragma once

#include <cstdint>
#include <cstring>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

namespace quv::commands {

/// Describes an object by a list of 64-bit words, so that objects can be compared quickly. Two
/// objects are equal if their records are.
class Record {
  public:
    void add(std::uint64_t word) { words_.push_back(word); }
    void add(double number) {
        number += 0.0;  // turns -0.0 into 0.0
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

/// What `first_alike` returns for an item that `describe` has excluded from the comparison.
inline constexpr std::uint32_t none = ~0u;
/// Finds equal items among `count` items. Returns for each item the number of the first item with
/// an equal record, which may be the item itself. For example, the records A, B, A give 0, 1, 0.
///
/// `describe(record, i)` writes the record of item i, or returns false to exclude the item from the
/// comparison. Several threads call this function at once.
std::vector<std::uint32_t> first_alike(std::size_t count,
                                       const std::function<bool(Record&, std::size_t)>& describe);

}  // namespace quv::commands
