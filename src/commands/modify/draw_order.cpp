/*
 * Changes which objects are drawn over others by rewriting the `dorder` of entities. Three
 * conversations choose the objects: one asks the user for them and for a place, the other two
 * collect them from the whole document by kind. Each path ends in `move_to`, which asks
 * `NewDrawOrders` for the new values and makes the edit.
 */
#include <algorithm>
#include <unordered_set>

#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/draw_orders.h"

namespace quv::commands {
namespace {

// `beside` is the draw order of a reference object, next to which the objects go. Without it, they
// go to the front or back as a whole.
void move_to(NewDrawOrders::Place place, const Answer& a, const Picks& chosen,
             std::optional<std::int64_t> beside = {}) {
    const Picks objects = still_editable(a, chosen);
    const NewDrawOrders orders(a.document(), objects, place, beside);
    Picks changing;
    // Entities that already have their new order are left out of the edit, but the message below
    // still counts them.
    std::ranges::copy_if(objects, std::back_inserter(changing), [&](EntityIndex index) {
        const Entity* entity = a.document().entity(index);
        return entity && entity->dorder != orders.of(entity->dorder);
    });
    a.edit().change_entities(changing,
                             [&](Entity& entity) { entity.dorder = orders.of(entity.dorder); });
    a.say(count_message(objects.size(), "reordered"));
}
void to_front(const Answer& a, const Picks& objects) {
    move_to(NewDrawOrders::Place::Front, a, objects);
}
void to_back(const Answer& a, const Picks& objects) {
    move_to(NewDrawOrders::Place::Back, a, objects);
}

// `objects` is a reference to a local variable of `draw_order`, which stays alive because
// `draw_order` awaits this conversation.
Conversation beside_others(Picks& objects, bool above) {
    Prompt next = ask::objects("Select reference objects:");
    Answer a = co_await next;
    const std::unordered_set<EntityIndex> moving(objects.begin(), objects.end());
    std::optional<std::int32_t> order;
    for (const EntityIndex index : a.objects()) {
        const Entity* entity = a.document().entity(index);
        if (!entity || moving.contains(index)) continue;
        // The first reference object is compared with itself, so its own order starts the search.
        // For orders 3, 7 and 5, `above` gives 7, and otherwise the result is 3.
        const std::int32_t own = entity->dorder, seen = order.value_or(own);
        order = above ? std::max(seen, own) : std::min(seen, own);
    }
    // Without a reference object outside the moving ones, there is no order to go by, and nothing
    // changes.
    if (order)
        move_to(above ? NewDrawOrders::Place::Front : NewDrawOrders::Place::Back, a, objects,
                order);
}

}  // namespace

Conversation draw_order(CommandStart) {
    Prompt ask_objects = ask::editable_objects();
    Picks objects = (co_await ask_objects).objects();
    Prompt next = ask::option("Enter object ordering option <Back>",
                              {"Above objects", "Under objects", "Front", "Back"})
                      .with_default("Back");
    Answer a = co_await next;
    if (a.chose("Front")) co_return to_front(a, objects);
    if (a.chose("Back")) co_return to_back(a, objects);
    co_await beside_others(objects, a.chose("Above objects"));
}

namespace {

// Any other choice, such as "All", reaches the last line, which also accepts tables.
bool is_among(std::string_view choice, const Entity& entity) {
    if (choice == "Text") return entity.as<Text>();
    if (choice == "Dimensions") return entity.dim();
    if (choice == "Leaders") return entity.as<Leader>();
    return entity.as<Text>() || entity.as<Leader>() || entity.dim() || entity.table();
}

template <class Accept>
Picks unlocked_matching(const Answer& a, const Accept& accept) {
    return still_editable(a, a.document().indices_matching(accept));
}

}  // namespace

Conversation text_to_front(CommandStart) {
    Prompt next = ask::option("Bring to front <All>", {"Text", "Dimensions", "Leaders", "All"})
                      .with_default("All");
    Answer a = co_await next;
    to_front(a, unlocked_matching(
                    a, [&](const Entity& entity) { return is_among(a.option(), entity); }));
}

Conversation hatch_to_back(CommandStart) {
    Answer a = co_await at_once();
    to_back(a,
            unlocked_matching(a, [](const Entity& entity) { return entity.hatch() != nullptr; }));
}

}  // namespace quv::commands
