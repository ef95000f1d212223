/*
 * Asks the application to write a drawing, either from a block's definition or from picked
 * objects. Both ways move copies so that the base point lands on the origin, and leave the
 * originals as they are.
 */
#include "commands/blocks/named_block.h"
#include "commands/conversations.h"
#include "commands/picks.h"

namespace quv::commands {
namespace {

Conversation write_definition() {
    Prompt next = ask::text("Enter name of block to write:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        const BlockMap::Entry* found = named_block(a);
        if (!found) continue;
        std::vector<Entity> objects = found->block->entities;
        // With the base (10, 5), the copies move by (-10, -5), so a point at (12, 5) lands at (2,
        // 0).
        move_all(objects, P{} - found->block->base);
        a.ask_app(WriteDrawing{found->name, std::move(objects)});
        co_return;
    }
}

Conversation write_objects() {
    Prompt ask_base = ask::point("Specify base point:").enter_ends();
    const P base = (co_await ask_base).point();
    Prompt next = ask::objects();
    Answer a = co_await next;
    std::vector<Entity> objects = copies_of(a.document(), a.objects());
    // Without objects, the command ends here and asks for no drawing.
    if (objects.empty()) co_return;
    move_all(objects, P{} - base);
    a.ask_app(WriteDrawing{{}, std::move(objects)});
}

}  // namespace

Conversation write_block(CommandStart) {
    Prompt next = ask::option("Write a block or objects? <Objects>", {"Block", "Objects"})
                      .with_default("Objects");
    Answer a = co_await next;
    if (a.chose("Block")) {
        co_await write_definition();
    } else {
        co_await write_objects();
    }
}

}  // namespace quv::commands
