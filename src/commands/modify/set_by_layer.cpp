#include "commands/old_prompts.h"

#include "commands/conversations.h"
#include "commands/picks.h"

namespace quv::commands {

Conversation set_by_layer(CommandStart) {
    Prompt next = old_ask::objects();
    OldAnswer a = co_await next;
    if (!a.selection()) co_return;
    const Picks objects = a.document().unlocked_only(*a.selection());
    a.edit().change_entities(objects, [](Entity& entity) {
        entity.color = Color::by_layer();
        entity.lt = linetype::by_layer;
        entity.lw = lineweight::by_layer;
    });
    a.say(count_message(objects.size(), "changed to ByLayer"));
}

}  // namespace quv::commands
