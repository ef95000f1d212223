#include "base/text.h"
#include "commands/conversations.h"
#include "commands/modify/join_paths.h"

namespace quv::commands {

Conversation join(CommandStart) {
    Prompt next = ask::objects("Select objects to join:");
    Answer a = co_await next;
    const Joined joined = join_paths(a.edit(), a.document().unlocked_only(a.objects()));
    a.say(joined.results == 0
              ? "Nothing in the selection could be joined."
              : message("{} objects joined into {}.", joined.sources, joined.results));
}

}  // namespace quv::commands
