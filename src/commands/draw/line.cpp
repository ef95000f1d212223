/*
 * Draws a chain of separate lines, adding each one as soon as its end point is known. While there
 * are points, `segments` holds one entry fewer than `points`, and Undo relies on this to remove
 * matching ends of both.
 */
#include "commands/conversations.h"

namespace quv::commands {

Conversation line(CommandStart) {
    std::vector<P> points;
    std::vector<EntityIndex> segments;
    for (;;) {
        Prompt next = ask::point("Specify first point:").enter_ends();
        if (!points.empty()) {
            next = ask::point("Specify next point or", {"Undo"}).from(points.back()).enter_ends();
        }
        if (points.size() > 2) next.options = {"Close", "Undo"};
        Answer a = co_await next;

        if (a.chose("Close")) {
            a.edit().add_new_entity(Line{points.back(), points.front()});
            co_return;
        }
        if (a.chose("Undo")) {
            // After the first point there is no segment yet, so Undo only drops the point and the
            // first question returns.
            if (!segments.empty()) {
                a.edit().erase_entity(segments.back());
                segments.pop_back();
            }
            points.pop_back();
            continue;
        }
        if (!points.empty()) {
            segments.push_back(a.edit().add_new_entity(Line{points.back(), a.point()}));
        }
        points.push_back(a.point());
    }
}

}  // namespace quv::commands
