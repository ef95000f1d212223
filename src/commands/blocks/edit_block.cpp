#include "commands/blocks/named_block.h"
#include "commands/conversations.h"
#include "model/blocks/blocks.h"

namespace quv::commands {

Conversation edit_block(CommandStart) {
    Prompt next = ask::text("Enter name of block to edit or [?]:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        if (asks_for_names(a)) {
            if (!say_names(a)) a.say(Failure{"This drawing has no blocks yet."});
        } else if (const BlockMap::Entry* found = named_block(a)) {
            if (blocks::is_still_attached(a.document().blocks, *found->block)) {
                a.say("It belongs to an attached drawing: the next Reload takes changes away.");
            }
            a.ask_app(EditBlock{found->name});
            co_return;
        }
    }
}

Conversation close_block(CommandStart) {
    Prompt next =
        ask::option("Save changes to the block? <Save>", {"Save", "Discard"}).offer("Save");
    Answer a = co_await next;
    a.ask_app(CloseBlockEditor{.save = a.chose("Save")});
}

}  // namespace quv::commands
