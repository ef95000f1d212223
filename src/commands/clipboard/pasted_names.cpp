/*
 * Files names under what remains without the endings that pasting adds, so that one lookup finds a
 * name and its renamed variants.
 */
#include "commands/clipboard/pasted_names.h"

#include <algorithm>

#include "base/text.h"

namespace quv::commands {

// Strips endings repeatedly: "Walls$paste2$template1" becomes "Walls$paste2", then "Walls".
std::string_view original_name(std::string_view name) {
    for (;;) {
        const std::size_t last = name.find_last_not_of("0123456789");
        if (last == name.npos || last + 1 == name.size()) return name;
        std::string_view start = name.substr(0, last + 1);
        for (const std::string_view mark : {"$paste", "$template"}) {
            if (start.ends_with(mark)) start.remove_suffix(mark.size());
        }
        // A length above `last` means that no mark was removed: "Door2" stays whole. So does
        // "$paste1", which would otherwise become empty.
        if (start.empty() || start.size() > last) return name;
        name = start;
    }
}

void PresentNames::add(std::string_view name) {
    by_original_[std::string(original_name(name))].emplace(name);
}

bool PresentNames::contains(std::string_view name) const {
    const auto family = by_original_.find(original_name(name));
    return family != by_original_.end() && family->second.contains(name);
}

std::vector<std::string> PresentNames::related(std::string_view name) const {
    const auto family = by_original_.find(original_name(name));
    if (family == by_original_.end()) return {};
    std::vector<std::string> related(family->second.begin(), family->second.end());
    // Puts the exact name first, so that `equal_blocks`, which takes the first match, prefers it.
    std::ranges::stable_partition(related, [&](const std::string& own) { return own == name; });
    return related;
}

std::string PresentNames::add_new(std::string_view name, std::string_view mark) {
    const auto is_taken = [this](const std::string& wanted) { return contains(wanted); };
    std::string free(original_name(name));
    // A pasted "Walls$paste1" becomes "Walls" again if that name is free.
    if (is_taken(free)) free = next_free_name(free + std::string(mark), is_taken);
    // Without this, the next call could return the same name.
    add(free);
    return free;
}

}  // namespace quv::commands
