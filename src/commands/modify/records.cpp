#include "commands/modify/records.h"

#include <algorithm>

namespace quv::commands {
namespace {

std::uint64_t hash_of(std::span<const std::uint64_t> words) {
    std::uint64_t hash = words.size();
    for (const std::uint64_t word : words) {
        hash = (hash ^ word) * 0x9e3779b97f4a7c15;
        hash ^= hash >> 29;
    }
    return hash;
}

}  // namespace

std::span<const std::uint64_t> RecordNumbers::words(std::size_t number) const {
    const std::size_t begin = number == 0 ? 0 : ends_[number - 1];
    return std::span(words_).subspan(begin, ends_[number] - begin);
}

std::size_t RecordNumbers::number_of(const Record& record) {
    const std::uint64_t hash = hash_of(record.words());
    const auto [first, last] = numbers_.equal_range(hash);
    const auto known = std::find_if(first, last, [&](const auto& entry) {
        return std::ranges::equal(words(entry.second), record.words());
    });
    if (known != last) return known->second;
    words_.insert(words_.end(), record.words().begin(), record.words().end());
    ends_.push_back(words_.size());
    numbers_.emplace(hash, ends_.size() - 1);
    return ends_.size() - 1;
}

}  // namespace quv::commands
