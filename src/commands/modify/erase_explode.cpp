#include "commands/conversations.h"
#include "commands/picks.h"

namespace quv::commands {

Conversation erase(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    const std::size_t before = a.document().entities.live_count();
    for (EntityIndex index : a.document().unlocked_only(a.objects())) {
        a.edit().erase_entity(index);
    }
    a.say(count_message(before - a.document().entities.live_count(), "erased"));
}

Conversation explode(CommandStart) {
    Prompt next = ask::objects();
    Answer a = co_await next;
    const std::size_t exploded =
        take_apart(a.edit(), a.document().unlocked_only(a.objects())).objects;
    a.say(exploded == 0 ? "Nothing in the selection can be exploded."
                        : count_message(exploded, "exploded"));
}

}  // namespace quv::commands
