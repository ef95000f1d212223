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

void add_wipeout(const Answer& a, const std::vector<P>& outline) {
    Entity cover = a.edit().new_entity(Wipeout{outline});
    cover.dorder = top_draw_order(a.document());
    a.edit().add_entity(std::move(cover));
}

Conversation cover_object() {
    Prompt next = ask::object("Select a closed polyline:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
        if (const auto outline = tess::closed_outline(a.entity(), styles)) {
            co_return add_wipeout(a, *outline);
        }
        a.refuse("That is not closed.");
    }
}

}  // namespace

Conversation wipeout(CommandStart) {
    Prompt next = ask::point("Specify first point or", {"Polyline"}).enter_ends();
    Answer a = co_await next;
    if (a.chose("Polyline")) co_return co_await cover_object();
    std::vector<P> points;
    while (!a.enter()) {
        points.push_back(a.point());
        next = ask::point(points.size() < 3 ? "Specify next point:"
                                            : "Specify next point or press Enter to finish:")
                   .from(points.back())
                   .or_enter();
        next.preview = [&](P cursor) { return closed_through(points, cursor); };
        a = co_await next;
    }
    if (points.size() > 2) add_wipeout(a, points);
}

}  // namespace quv::commands
