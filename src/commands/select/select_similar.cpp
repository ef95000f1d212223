/*
 * Selects the objects that agree with a picked object in type and in one property. The user picks
 * objects, or first chooses another property under Settings. `likeness` then reduces each picked
 * object to a comparable value, and `select_matching` gets a test that looks up other objects'
 * values in that set.
 */
#include <bit>
#include <set>
#include <tuple>

#include "commands/conversations.h"
#include "commands/picks.h"

namespace quv::commands {
namespace {

/// The values in which similar objects agree: the type of the object, and one property. The
/// property is stored as a number or as a name.
using Likeness = std::tuple<std::string_view, std::int64_t, std::string_view>;

Likeness likeness(const Entity& entity, std::string_view property) {
    const std::string_view type = entity.display_name();
    // All bits of the color count. Going through an unsigned number keeps the result from being
    // negative.
    if (property == "Color") return {type, std::bit_cast<std::uint32_t>(entity.color), {}};
    if (property == "Linetype") return {type, 0, linetype::name(entity.lt)};
    if (property == "Lineweight") return {type, entity.lw, {}};
    if (property == "TypeOnly") return {type, 0, {}};
    if (property == "Name") {
        const Insert* insert = entity.as<Insert>();
        // Objects that aren't block references get an empty name, so they agree by type alone.
        return {type, 0, insert ? insert->name.view() : std::string_view()};
    }
    return {type, entity.layer, {}};
}

}  // namespace

Conversation select_similar(CommandStart) {
    std::string_view property = "Layer";
    Prompt next = ask::objects("Select objects or", {"Settings"});
    Prompt ask_property = ask::option("Match object type and", {"Layer", "Color", "Linetype",
                                                                "Lineweight", "Name", "TypeOnly"})
                              .enter_ends();
    Answer a = co_await next;
    while (a.chose("Settings")) {
        property = (co_await ask_property).option();
        a = co_await next;
    }
    // Type and property stay paired: with Color, a red circle and a blue line don't match a red
    // line.
    std::set<Likeness> wanted;
    for (const EntityIndex index : a.objects()) {
        const Entity* entity = a.document().entity(index);
        if (entity) wanted.insert(likeness(*entity, property));
    }
    select_matching(
        a, [&](const Entity& entity) { return wanted.contains(likeness(entity, property)); });
}

}  // namespace quv::commands
