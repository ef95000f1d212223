#include "commands/conversations.h"
#include "commands/picks.h"
#include "display/tess/tess.h"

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
    std::size_t exploded = 0;
    for (EntityIndex index : a.document().unlocked_only(a.objects())) {
        const Entity* entity = a.document().entity(index);
        if (!entity) continue;
        auto parts = tess::explode_entity(*entity, a.document());
        if (!parts || parts->empty()) continue;  // a solid hatch has no lines to leave
        a.edit().erase_entity(index);
        for (Entity& part : *parts) a.edit().add_entity(std::move(part));
        ++exploded;
    }
    a.say(exploded == 0 ? "Nothing in the selection can be exploded."
                        : count_message(exploded, "exploded"));
}

}  // namespace quv::commands
