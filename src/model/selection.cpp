/*
 * Maintains a selection as an ordered list plus one flag per entity index, which makes membership
 * tests cheap. Both must change together: set replaces them, while pick adds or removes single
 * entities and takes a new version if anything changed. The free functions work on picks rather
 * than on a Selection: with_groups widens a pick to whole groups, and hidden_members finds the
 * members that can't be seen.
 */
#include "model/selection.h"

#include <algorithm>
#include <atomic>
#include <unordered_set>

#include "model/settings.h"

namespace quv {

std::uint64_t Selection::next_version() {
    // One counter serves all selections. The first version is 1, so the initial 0 in `all_` never
    // matches and a new selection doesn't count as "all".
    static std::atomic<std::uint64_t> versions = 0;
    return ++versions;
}

void Selection::set(std::vector<EntityIndex> indices) {
    // Compare before the list is moved away. The order matters too: the same entities in another
    // order get a new version.
    if (indices != selected_) version_ = next_version();
    // Resets only the flags of the old selection, so the cost doesn't grow with the size of
    // `flags_`.
    for (const EntityIndex index : selected_) flags_[index] = 0;
    selected_ = std::move(indices);
    for (const EntityIndex index : selected_) flag(index) = 1;
}

std::uint8_t& Selection::flag(EntityIndex index) {
    // Growing at least doubles the list, and new flags are 0. With 80 flags, index 100 leads to
    // 160. Growing also invalidates references that earlier calls returned.
    if (index >= flags_.size()) flags_.resize(std::max<std::size_t>(index + 1, flags_.size() * 2));
    return flags_[index];
}

void Selection::pick(const std::vector<EntityIndex>& picked, PickMode mode) {
    if (!mode.shift && !mode.add) clear();
    // Only Shift with `add` on forbids adding. Shift with `add` off may do both, which makes it a
    // toggle.
    const bool may_add = !mode.shift || !mode.add;
    // Marks a selected entity that is about to go. If `picked` names it twice, the second time
    // matches neither branch below, whereas a 0 would let a toggle add it again.
    constexpr std::uint8_t leaving = 2;
    bool leaves = false;
    bool comes = false;
    for (const EntityIndex index : picked) {
        std::uint8_t& state = flag(index);
        if (state == 0 && may_add) {
            state = 1;
            selected_.push_back(index);
            comes = true;
        } else if (state == 1 && mode.shift) {
            state = leaving;
            leaves = true;
        }
    }
    if (leaves) {
        // One pass removes all marked entities and keeps the order of the rest. The marks are
        // reset only afterwards, because this test reads them.
        std::erase_if(selected_, [this](EntityIndex index) { return flags_[index] == leaving; });
        for (const EntityIndex index : picked) {
            if (flags_[index] == leaving) flags_[index] = 0;
        }
    }
    if (leaves || comes) version_ = next_version();
}

namespace {

/// Returns the groups of the picked entities; none if the setting "pickGroups" is off.
std::unordered_set<std::uint32_t> groups_of(const Document& document,
                                            const std::vector<EntityIndex>& picked) {
    std::unordered_set<std::uint32_t> groups;
    // The setting may be stored as a flag or as a number, so a stored 0 also turns groups off. A
    // missing number doesn't equal 0.
    const bool off = !setting::flag(document.settings, "pickGroups") ||
                     document.settings.number("pickGroups") == 0;
    if (off) return groups;
    for (const EntityIndex index : picked) {
        const Entity* entity = document.entity(index);
        // Group 0 means no group. Without this test, one ungrouped entity would pull in all the
        // others.
        if (entity && entity->group != 0) groups.insert(entity->group);
    }
    return groups;
}

}  // namespace

std::vector<EntityIndex> with_groups(const Document& document, std::vector<EntityIndex> picked,
                                     KindFilter filter) {
    const std::unordered_set<std::uint32_t> groups = groups_of(document, picked);
    if (groups.empty()) return picked;

    const std::unordered_set<EntityIndex> already(picked.begin(), picked.end());
    const auto joins = [&](const Entity& entity) {
        return groups.contains(entity.group) && !filtered_out(entity, filter) &&
               document.is_visible(entity);
    };
    // Added members follow the picked entities, which keep their order and stay even if they are
    // hidden or filtered out.
    for (const EntityIndex index : document.indices_matching(joins)) {
        if (!already.contains(index)) picked.push_back(index);
    }
    return picked;
}

std::vector<EntityIndex> hidden_members(const Document& document,
                                        const std::vector<EntityIndex>& picked) {
    const std::unordered_set<std::uint32_t> groups = groups_of(document, picked);
    if (groups.empty()) return {};
    const auto is_hidden_member = [&](const Entity& entity) {
        return groups.contains(entity.group) && !document.is_visible(entity);
    };
    return document.indices_matching(is_hidden_member);
}

bool selection_kind_filter(const BlockMap& blocks, const Entity& entity) {
    if (const Text* text = entity.as<Text>()) return text->multiline();
    // An insert qualifies only if its block is found in `blocks`.
    if (const Insert* insert = entity.as<Insert>()) return blocks.find(insert->name) != nullptr;
    switch (entity.kind()) {
        case GeomKind::Pline:
        case GeomKind::Hatch:
        case GeomKind::Leader:
        case GeomKind::Dim:
        case GeomKind::Table:
            return true;
        default:
            return false;
    }
}

}  // namespace quv
