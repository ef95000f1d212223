#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <unordered_map>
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

/// Numbers records from 0, equal ones alike. All stand in one list.
class RecordNumbers {
  public:
    std::size_t size() const { return ends_.size(); }
    std::size_t number_of(const Record& record);

  private:
    std::span<const std::uint64_t> words(std::size_t number) const;

    std::vector<std::uint64_t> words_;
    std::vector<std::size_t> ends_;
    std::unordered_multimap<std::uint64_t, std::size_t> numbers_;  // by hash
};

}  // namespace quv::commands
