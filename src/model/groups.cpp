#include "model/groups.h"

namespace quv {

std::map<std::uint32_t, std::uint32_t> groups_for_copies(const Document& document,
                                                         const std::vector<std::uint32_t>& groups) {
    std::map<std::uint32_t, std::uint32_t> copies;
    for (const std::uint32_t group : groups) copies[group] = 0;
    copies.erase(0);  // in no group
    if (copies.empty()) return copies;
    const std::vector<std::uint32_t> free = document.free_group_ids(copies.size());
    auto next = free.begin();
    for (auto& [group, copy] : copies) copy = *next++;
    return copies;
}

}  // namespace quv
