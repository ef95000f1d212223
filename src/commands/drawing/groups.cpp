/*
 * Creates, changes and dissolves groups of objects. Membership is just the number in an entity's
 * `group`, where 0 means none, so an object is in one group at most. The commands here change it
 * through `put_in_group`. Names are kept under the same number but apart from the objects, so they
 * have to be set and cleared in a step of their own.
 */
#include <algorithm>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/groups.h"
#include "model/settings.h"

namespace quv::commands {
namespace {

void put_in_group(EditContext& edit, const Picks& objects, std::uint32_t group) {
    edit.change_entities(objects, [=](Entity& entity) { entity.group = group; });
}

Conversation add_or_remove(std::uint32_t group, bool add) {
    Prompt next = ask::objects(add ? "Select objects to add to the group:"
                                   : "Select objects to remove from the group:")
                      .enter_ends();
    next.ignores_groups = !add;  // when removing, a click picks one member, not the whole group
    Answer a = co_await next;
    Picks objects = without_locked(a, a.objects());
    // Drops the objects that need no change: members when adding, and others when removing. The
    // message therefore counts real changes, such as 3 if five objects are picked to add and two
    // are members already. Adding an object from another group moves it, because its number is
    // overwritten.
    std::erase_if(objects, [&](EntityIndex index) {
        return (a.document().entity(index)->group == group) == add;
    });
    put_in_group(a.edit(), objects, add ? group : 0);
    a.say(message("{} object{} {}.", objects.size(), plural(objects.size()),
                  add ? "added" : "removed"));
}

Conversation rename_group(std::uint32_t group) {
    Prompt next = ask::text("Enter the new group name:").enter_ends();
    Answer a = co_await next;
    const std::string name(trim(a.text()));
    if (name.empty()) co_return;
    set_group_name(a.edit(), group, name);
    a.say(message("Group renamed to {}.", name));
}

}  // namespace

Conversation group(CommandStart) {
    std::optional<std::string> name;
    Prompt next = ask::objects("Select objects to group", {"Name"}).enter_ends();
    Prompt ask_name = ask::text("Enter a group name:").with_default("");
    for (;;) {
        Answer a = co_await next;
        if (a.chose("Name")) {
            Answer named = co_await ask_name;
            const std::string_view typed = trim(named.text());
            // A blank answer drops a name that was entered earlier in the same command, and the
            // group is then shown by its number.
            name = typed.empty() ? std::nullopt : std::optional(std::string(typed));
            continue;
        }
        const Picks objects = without_locked(a, a.objects());
        // Counts only what is left without the locked objects, so three picked objects are too few
        // if two of them are locked.
        if (objects.size() < 2) {
            a.refuse("Select at least two objects to group.");
            continue;
        }
        // Takes a number only after the selection has passed the check, so a refused selection
        // uses none up.
        const std::uint32_t number = new_groups(a.edit(), 1).front();
        put_in_group(a.edit(), objects, number);
        if (name) set_group_name(a.edit(), number, name);
        const std::string label =
            group_name(a.document(), number).value_or(message("Group {}", number));
        co_return a.say(message("{} grouped ({} objects).", label, objects.size()));
    }
}

Conversation ungroup(CommandStart) {
    Prompt next = ask::objects("Select a group:").enter_ends();
    next.reaches_hidden_members = true;
    Answer a = co_await next;
    const std::set<std::uint32_t> groups = a.document().group_ids_of(a.objects());
    std::set<std::uint32_t> locked;
    // A picked object whose number isn't in `groups` belongs to a group that can't be dissolved.
    // The set holds each such number once, so the message counts groups and not objects.
    for (const EntityIndex index : a.objects()) {
        const std::uint32_t number = a.document().entity(index)->group;
        if (number != 0 && !groups.contains(number)) locked.insert(number);
    }
    if (groups.empty()) {
        co_return a.say(
            Failure{"No editable group selected. Groups with locked members cannot be ungrouped."});
    }
    // Searches the whole document, because members that weren't picked have to leave the group as
    // well.
    const Picks members = a.document().indices_matching(
        [&](const Entity& entity) { return groups.contains(entity.group); });
    put_in_group(a.edit(), members, 0);
    for (const std::uint32_t number : groups) {
        // Releasing the members doesn't touch the name, so it is cleared here. Groups without a
        // name are skipped.
        if (group_name(a.document(), number)) set_group_name(a.edit(), number, {});
    }
    a.say(message("{} group{} exploded.", groups.size(), plural(groups.size())));
    if (!locked.empty())
        a.say(
            Failure{message("{} with locked members not exploded.",
                            locked.size() == 1 ? "1 group" : message("{} groups", locked.size()))});
}

Conversation edit_group(CommandStart) {
    constexpr PickRule in_a_group{
        [](const Document&, const Entity& entity) { return entity.group != 0; },
        "That object is not in a group."};
    Prompt ask_group = ask::object("Select a group:").that_is({in_a_group}).enter_ends();
    Answer a = co_await ask_group;
    // Keeps the number, because the next answer replaces `a` and the picked object with it.
    std::uint32_t number = a.entity().group;
    Prompt next = ask::option("Enter an option", {"Add", "Remove", "Rename"})
                      .enter_ends()
                      .else_say("Choose Add, Remove or Rename.");
    a = co_await next;
    if (a.chose("Rename")) co_return co_await rename_group(number);
    // Rename has returned above, so an answer other than Add means Remove.
    bool add = a.chose("Add");
    co_return co_await add_or_remove(number, add);
}

Conversation pick_style(CommandStart) {
    Prompt next =
        ask::option("Pick whole groups?", {"On", "Off"}).enter_ends().else_say("Enter On or Off.");
    next.unlisted = {"1", "0"};
    Answer a = co_await next;
    // The typed answers 1 and 0 stand for On and Off. Whatever isn't On or 1 turns the setting
    // off.
    const bool on = a.chose("On") || a.chose("1");
    setting::set(a.edit(), "pickGroups", on);
    a.say(on ? "Clicking a grouped object selects the whole group."
             : "Grouped objects are picked one at a time.");
}

}  // namespace quv::commands
