#include "commands/blocks/named_block.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

/// Whether the block is an attached drawing or came with one.
bool comes_again(const BlockMap& blocks, const Block& block) {
    if (block.kept.has("xrefPath")) return true;
    const Block* attached = blocks.find(block.kept.text("xrefParent").value_or(""));
    return attached && attached->kept.has("xrefPath");
}

}  // namespace

Conversation edit_block(CommandStart) {
    Prompt next = ask::text("Enter name of block to edit or [?]:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        if (asks_for_names(a)) {
            if (!say_names(a)) a.say("This drawing has no blocks yet.");
        } else if (const BlockMap::Entry* found = named_block(a)) {
            if (comes_again(a.document().blocks, *found->block)) {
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
