/*
 * Removes unused blocks, layers and styles, either all of them or one kind, and reports how many
 * went.
 */
#include "model/upkeep/purge.h"

#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {

Conversation purge(CommandStart) {
    Prompt next = ask::option("Purge unused", {"All", "Blocks", "Layers", "Styles"})
                      .with_default("All")
                      .else_say("Choose All, Blocks or Layers.");
    Answer a = co_await next;
    const auto wants = [&](std::string_view kind) { return a.chose("All") || a.chose(kind); };
    // Removes blocks first, because a layer may be used only by unused blocks.
    const std::size_t blocks = wants("Blocks") ? manage::purge_blocks(a.edit()) : 0;
    const std::size_t layers = wants("Layers") ? manage::purge_layers(a.edit()) : 0;
    // One choice covers both kinds of styles. Each gets a message of its own, but only if
    // something was removed, while the line about blocks and layers always appears, with 0 for a
    // kind that wasn't chosen.
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) {
        const std::size_t removed = wants("Styles") ? manage::purge_styles(a.edit(), *kind) : 0;
        if (removed > 0) {
            a.say(message("Removed {} unused entries from {}.", removed, kind->records));
        }
    }
    a.say(message("Purged {} block{} and {} layer{}.", blocks, plural(blocks), layers,
                  plural(layers)));
}

}  // namespace quv::commands
