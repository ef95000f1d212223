/*
 * Adds a Wipeout whose outline comes either from a picked object or from points given one by one.
 * The Polyline option hands the rest of the command to the first way.
 */
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/hatch/areas.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"

namespace quv::commands {
namespace {

Conversation cover_object() {
    Prompt next = ask::object("Select a closed polyline:").that_is({pick::closed}).enter_ends();
    for (;;) {
        Answer a = co_await next;
        const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
        // An object that passes the pick rule may still give no outline. The same question is then
        // asked again.
        if (const auto outline = tess::closed_outline(a.entity(), styles)) {
            a.edit().add_new_entity(Wipeout{*outline});
            co_return;
        }
        a.refuse(pick::closed.refusal);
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
        // The preview closes the outline through the cursor, though the list holds only the picked
        // points.
        next.preview = [&](P cursor) { return closed_through(points, cursor); };
        next.enter_adds_preview = true;
        a = co_await next;
    }
    // Fewer than three points enclose no area, so nothing is added.
    if (points.size() > 2) a.edit().add_new_entity(Wipeout{points});
}

}  // namespace quv::commands
