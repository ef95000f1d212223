/*
 * Hands out numbers for groups and lets names follow when objects are copied or pasted. A name is
 * stored under a group's number, not with its entities, so it can outlive them, and a number that
 * has a name counts as used. Copies draw their numbers from the same search as new groups. The
 * resulting map of old to new numbers then decides which names move after a cut and paste.
 */
#include "model/groups.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/every_entity.h"

namespace quv {

std::optional<std::string> group_name(const Document& document, std::uint32_t group) {
    const Json* names = document.settings.find("groupNames");
    const auto name = json_as_text(json_member(names, std::to_string(group)));
    return name ? std::optional(std::string(*name)) : std::nullopt;
}

// Copies the whole object, changes one entry and stores the result. A setting that is missing or
// isn't an object is replaced by a new object. Without a name, the entry is erased, but the
// setting stays, even if it is then empty.
void set_group_name(EditContext& edit, std::uint32_t group,
                    const std::optional<std::string>& name) {
    const Json* present = edit.document().settings.find("groupNames");
    Json names = present && present->is_object() ? *present : Json::object();
    if (name) {
        names[std::to_string(group)] = *name;
    } else {
        names.erase(std::to_string(group));
    }
    edit.set_setting("groupNames", std::move(names));
}

std::vector<std::uint32_t> new_groups(EditContext& edit, std::size_t count) {
    constexpr std::string_view next_group = "nextGroup";
    if (count == 0) return {};
    const Document& document = edit.document();
    // With 0 in the set from the start, no new group gets this number, and the search for the
    // largest number finds something even if there are no entities.
    std::unordered_set<std::uint32_t> taken{0};
    document.entities.for_each(
        [&](EntityIndex, const Entity& entity) { taken.insert(entity.group); });
    const Json* names = document.settings.find("groupNames");
    if (names && names->is_object()) {
        for (const auto& [number, name] : names->items()) {
            if (const auto known = parse_number(number))
                taken.insert(saturate<std::uint32_t>(*known));
        }
    }
    // Some files lack the counter for group numbers. So the search for free numbers begins above
    // the largest number in use. After the largest possible number, it goes on with 0.
    std::uint32_t next =
        std::max(*std::ranges::max_element(taken) + 1,
                 saturate<std::uint32_t>(document.settings.number(next_group).value_or(1)));
    // If groups 3 and 7 are in use, 9 has a name and the counter is 5, the search starts at 10. A
    // request for two numbers then gives 10 and 11, and 12 is stored.
    std::vector<std::uint32_t> free(count);
    for (std::uint32_t& group : free) {
        while (taken.contains(next)) ++next;  // ends, as there are more numbers than entities
        group = next++;
    }
    edit.remember_setting(next_group, next);
    return free;
}

NewGroups groups_for_copies(EditContext& edit, const std::vector<std::uint32_t>& groups) {
    NewGroups copies;
    // The map drops duplicates, so the groups 5, 0, 5, 2 need only two new numbers, which are
    // given to 2 and 5 in this order.
    for (const std::uint32_t group : groups) copies[group] = 0;
    copies.erase(0);  // 0 stands for entities in no group
    if (copies.empty()) return copies;
    const std::vector<std::uint32_t> free = new_groups(edit, copies.size());
    auto next = free.begin();
    for (auto& [group, copy] : copies) copy = *next++;
    return copies;
}

void bring_group_names(EditContext& edit, const Document& model, NewGroups groups) {
    std::erase_if(groups,
                  [&](const auto& group) { return !group_name(edit.document(), group.first); });
    if (groups.empty()) return;
    using Numbers = std::set<std::uint32_t>;
    const auto look = [&](const Entity& entity, const EntitySpan& span, Numbers& left) {
        if (span.in != EntitySpan::In::Block && groups.contains(entity.group)) {
            left.insert(entity.group);
        }
    };
    for (const Document* document : {&model, &edit.document()}) {
        // Erases the groups only after a document has been looked through, because `look` reads
        // `groups` during the search.
        for (const Numbers& left : look_through<Numbers>(*document, look)) {
            for (const std::uint32_t group : left) groups.erase(group);
        }
    }
    for (const auto& [old, now] : groups) {
        // The new number must get the name first, since it is read from the old entry, which the
        // next step erases.
        set_group_name(edit, now, group_name(edit.document(), old));
        set_group_name(edit, old, {});
    }
}

}  // namespace quv
