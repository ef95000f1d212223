#include "commands/blocks/named_block.h"
#include "commands/conversations.h"
#include "model/blocks/blocks.h"

namespace quv::commands {
namespace {

/// Returns the name of the block that the selected block reference shows. Returns an empty text if
/// not exactly one reference is selected, or if the program has made up the name of the block, such
/// as "*A1".
std::string selected_block(const Answer& a) {
    const Picks selected = a.here().selection->indices();
    const Entity* entity = selected.size() == 1 ? a.document().entity(selected.front()) : nullptr;
    const Insert* reference = entity ? entity->as<Insert>() : nullptr;
    return reference && !reference->name.view().starts_with('*') ? reference->name.str() : "";
}

}  // namespace

Conversation edit_block(CommandStart) {
    Answer a = co_await at_once();
    const std::string selected = selected_block(a);
    Prompt next = ask::text("Enter name of block to edit or [?]:").enter_ends();
    if (!selected.empty())
        next = ask::text("Enter name of block to edit or [?] <{}>:").with_default(selected);
    for (;;) {
        a = co_await next;
        if (asks_for_names(a)) {
            if (!say_names(a)) a.say(Failure{"This drawing has no blocks yet."});
        } else if (const BlockMap::Entry* found = named_block(a)) {
            if (blocks::is_still_attached(a.document().blocks, *found->block)) {
                a.say(
                    "This block belongs to an attached drawing. The next XREF Reload will discard "
                    "your changes.");
            }
            a.ask_app(EditBlock{found->name});
            co_return;
        }
    }
}

Conversation close_block(CommandStart) {
    Prompt next =
        ask::option("Save changes to the block? <Save>", {"Save", "Discard"}).with_default("Save");
    Answer a = co_await next;
    a.ask_app(CloseBlockEditor{.save = a.chose("Save")});
}

}  // namespace quv::commands
