/*
 * Joins selected open paths: `plan_join` works out the new shapes from a copy of the document,
 * then `join_objects` applies them to the drawing.
 */
#include "base/text.h"
#include "commands/awaited_task.h"
#include "commands/conversations.h"
#include "commands/modify/join_paths.h"
#include "commands/picks.h"

namespace quv::commands {

Conversation join(CommandStart) {
    Prompt next = ask::objects("Select objects to join:").that_is({pick::open_path});
    Answer a = co_await next;
    auto plan = [document = a.document(), objects = still_editable(a, a.objects())] {
        return plan_join(document, objects);
    };
    auto ways = co_await in_background_if_many("Joining objects", a.objects().size(), plan);
    const Joined joined = join_objects(a, std::move(ways));
    // A polyline closed on its own counts only in `closed`: 3 lines joined into one, plus such a
    // polyline, give 3 sources, 1 result and 1 closed.
    if (joined.results > 0) {
        a.say(message("{} objects joined into {}.", joined.sources, joined.results));
    }
    if (joined.closed > 0) {
        a.say(message("{} polyline{} closed.", joined.closed, plural(joined.closed)));
    }
    if (joined.results + joined.closed == 0)
        a.say(Failure{"Nothing in the selection could be joined."});
}

}  // namespace quv::commands
