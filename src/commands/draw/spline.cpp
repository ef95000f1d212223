/*
 * Collects points one by one and adds a single curve through them when the user finishes. The
 * prompt is built anew in each round, because its text, options and preview depend on the number
 * of points so far.
 */
#include "model/geometry/spline.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {

Conversation spline(CommandStart) {
    std::vector<P> picks;
    for (;;) {
        Prompt next = ask::point("Specify first point:").or_enter();
        if (!picks.empty()) {
            next = ask::point("Specify next point or", {"Undo"})
                       .from(picks.back())
                       .above(1e-12, "Points must be distinct.")
                       .or_enter();
            next.preview = [&](P cursor) -> std::vector<Geom> {
                std::vector<P> all = picks;
                // Right after a click, the pointer is still at the last point. That point must not
                // be added twice.
                if (distance(picks.back(), cursor) >= 1e-9) all.push_back(cursor);
                if (all.size() < 2) return {};
                return preview_shapes(geom::spline_through(std::move(all), false));
            };
        }
        if (picks.size() > 2) next.options = {"Close", "Undo"};
        next.goal = Goal::Curve;
        next.escape_is_enter = next.enter_adds_preview = true;
        Answer a = co_await next;
        if (a.is_point()) {
            picks.push_back(a.point());
        } else if (a.chose("Undo")) {
            // Undo is offered only after the first point, so the list can't be empty here.
            picks.pop_back();
        } else {
            const bool came_back =
                picks.size() > 2 && geom::is_one_place(picks.front(), picks.back());
            // Closing already joins the last point to the first, so a repeated first point is
            // dropped: A, B, C, A becomes A, B, C.
            if (a.chose("Close") && came_back) picks.pop_back();
            if (picks.size() > 1)
                a.edit().add_new_entity(geom::spline_through(picks, a.chose("Close")));
            co_return;
        }
    }
}

}  // namespace quv::commands
