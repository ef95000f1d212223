/*
 * Makes the selected objects take their colour, linetype and lineweight from their layer. The
 * message counts only the objects that `still_editable` returns.
 */
#include "commands/conversations.h"
#include "commands/picks.h"

namespace quv::commands {

Conversation set_by_layer(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    const Picks objects = still_editable(a, a.objects());
    a.edit().change_looks(objects, [](Entity& entity) {
        entity.color = Color::by_layer();
        entity.lt = linetype::by_layer;
        entity.lw = lineweight::by_layer;
    });
    a.say(count_message(objects.size(), "changed to ByLayer"));
}

}  // namespace quv::commands
