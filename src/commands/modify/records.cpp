/*
 * Finds items with equal records without comparing every pair. Threads describe and hash the items
 * in slices, then the items are sorted by hash, and only records with the same hash are compared
 * word by word. The sort also orders equal hashes by item number, so the result doesn't depend on
 * how the threads ran.
 */
#include "commands/modify/records.h"

#include <algorithm>
#include <tuple>

#include "base/tasks.h"

namespace quv::commands {
namespace {

// The number of items in one task. Item 5000 is therefore record 904 of slice 1.
constexpr std::size_t slice = 4096;

std::uint64_t hash_of(std::span<const std::uint64_t> words) {
    std::uint64_t hash = words.size();
    for (const std::uint64_t word : words) {
        hash = (hash ^ word) * 0x9e3779b97f4a7c15;
        hash ^= hash >> 29;
    }
    return hash;
}

/// The records that describe several objects, one after the other in the list `words`. `ends`
/// begins with 0, and then has the index at which each record ends and the next one begins.
struct Described {
    std::vector<std::uint64_t> words;
    std::vector<std::size_t> ends{0};

    std::span<const std::uint64_t> operator[](std::size_t i) const {
        // Two records of 2 and 3 words give the ends 0, 2, 5, so record 1 has the words 2 to 4.
        return std::span(words).subspan(ends[i], ends[i + 1] - ends[i]);
    }
};

struct Hashed {
    std::uint64_t hash;
    std::uint32_t number;
};

}  // namespace

std::vector<std::uint32_t> first_alike(std::size_t count,
                                       const std::function<bool(Record&, std::size_t)>& describe) {
    std::vector<Described> described((count + slice - 1) / slice);
    std::vector<Hashed> order(count);
    std::vector<std::uint32_t> first(count, none);
    // Each task writes only to its own slice and to the elements of its own items, so no lock is
    // needed.
    tasks::for_each_index(described.size(), [&](std::size_t k) {
        Described& some = described[k];
        Record record;
        for (std::size_t i = k * slice; i < std::min((k + 1) * slice, count); ++i) {
            record.clear();
            const auto number = static_cast<std::uint32_t>(i);
            if (describe(record, i)) first[i] = number;
            const auto words = record.words();
            // The words of an excluded item are stored too. Otherwise the later records of the
            // slice would move to wrong positions.
            some.words.insert(some.words.end(), words.begin(), words.end());
            some.ends.push_back(some.words.size());
            order[i] = {hash_of(words), number};
        }
    });
    const auto words = [&](std::uint32_t i) { return described[i / slice][i % slice]; };
    std::erase_if(order, [&](const Hashed& one) { return first[one.number] == none; });
    tasks::sort(order.begin(), order.end(), [](const Hashed& a, const Hashed& b) {
        return std::tie(a.hash, a.number) < std::tie(b.hash, b.number);
    });
    std::vector<std::uint32_t> different;  // items with equal hashes but different records
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (i == 0 || order[i - 1].hash != order[i].hash) different.clear();
        const std::uint32_t number = order[i].number;
        const auto known = std::ranges::find_if(different, [&](std::uint32_t other) {
            return std::ranges::equal(words(other), words(number));
        });
        if (known == different.end()) {
            // Numbers rise within a hash, so this is the lowest item with its record. `first`
            // already holds its own number.
            different.push_back(number);
        } else {
            first[number] = *known;
        }
    }
    return first;
}

}  // namespace quv::commands
