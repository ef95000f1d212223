#include "commands/conversations.h"

namespace quv::commands {

Conversation line(CommandStart) {
    std::vector<P> points;
    std::vector<EntityIndex> segments;
    for (;;) {
        Prompt next = points.empty() ? ask::point("Specify first point:")
                                     : ask::point_from("Specify next point or", points.back());
        if (points.size() > 2) next.options.push_back("Close");
        if (!points.empty()) next.options.push_back("Undo");
        Answer a = co_await next;

        if (a.enter()) co_return;
        if (const P* p = a.point()) {
            if (!points.empty()) {
                segments.push_back(a.edit().add_new_entity(Line{points.back(), *p}));
            }
            points.push_back(*p);
        } else if (a.chose("Undo")) {
            if (!segments.empty()) {
                a.edit().erase_entity(segments.back());
                segments.pop_back();
            }
            if (!points.empty()) points.pop_back();
        } else if (a.chose("Close")) {
            if (!points.empty()) a.edit().add_new_entity(Line{points.back(), points.front()});
            co_return;
        } else {
            a.refuse();
        }
    }
}

}  // namespace quv::commands
