#include "commands/old_prompts.h"

#include <limits>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "display/tess/tess.h"

namespace quv::commands {
namespace {

/// Above everything that the drawing holds now.
std::int32_t top_draw_order(const Document& document) {
    std::int32_t top = 0;
    bool any = false;
    document.entities.for_each([&](EntityIndex, const Entity& entity) {
        top = any ? std::max(top, entity.dorder) : entity.dorder;
        any = true;
    });
    return top == std::numeric_limits<std::int32_t>::max() ? top : top + 1;
}

void add_wipeout(const OldAnswer& a, std::vector<P> outline) {
    Entity cover = a.edit().new_entity(Wipeout{outline});
    cover.dorder = top_draw_order(a.document());
    a.edit().add_entity(std::move(cover));
}

std::optional<std::vector<P>> outline_of(const OldAnswer& a, EntityIndex index) {
    const Entity* entity = a.document().entity(index);
    if (!entity) return {};
    return tess::closed_outline(*entity, a.here().scene.styles(a.document(), a.here().toggles));
}

Conversation cover_object() {
    Prompt next = old_ask::object("Select a closed polyline:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (!a.object()) {
            a.refuse();
        } else if (auto outline = outline_of(a, a.object()->index)) {
            add_wipeout(a, std::move(*outline));
            co_return;
        } else {
            a.refuse("That is not closed.");
        }
    }
}

}  // namespace

Conversation wipeout(CommandStart) {
    std::vector<P> points;
    for (;;) {
        Prompt next = old_ask::point("Specify first point or");
        if (points.empty()) {
            next.options = {"Polyline"};
        } else {
            next = old_ask::point_from(points.size() < 3
                                           ? "Specify next point:"
                                           : "Specify next point or press Enter to finish:",
                                       points.back());
            next.preview = [points](P cursor) { return closed_through(points, cursor); };
        }
        OldAnswer a = co_await next;
        if (a.enter()) {
            if (points.size() > 2) add_wipeout(a, std::move(points));
            co_return;
        }
        if (a.chose("Polyline")) {
            a.continue_with(cover_object());
            co_return;
        }
        if (const auto point = a.take_point()) points.push_back(*point);
    }
}

}  // namespace quv::commands
