/*
 * Changes the text of one picked object, or of one cell if the object is a table. The pick settles
 * the object and the cell, then the old text is offered for editing, and the result is written in
 * a single edit. Nothing is written if the text comes back unchanged.
 */
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "display/tess/tess.h"

namespace quv::commands {
namespace {

constexpr PickRule has_text{[](const Document&, const Entity& entity) {
                                // A table passes without a look at its texts, since the cell is
                                // known only from the picked point.
                                return entity.table() ||
                                       geom::editable_text(entity.geom).has_value();
                            },
                            "That object has no text to edit."};

}  // namespace

Conversation edit_text(CommandStart) {
    Prompt ask_object = ask::object("Select text, leader, dimension or table to edit:")
                            .that_is({has_text, pick::unlocked})
                            .enter_ends();
    Answer a = co_await ask_object;
    std::optional<table::Cell> cell;
    while (const Table* table = a.entity().table()) {
        cell = table::cell_at(*table, a.object().at);
        if (cell) break;
        a.refuse("Pick inside a cell.");
        a = co_await ask_object;
    }
    // Kept here because the next answer replaces the one that holds the pick.
    const EntityIndex index = a.object().index;

    Prompt next = ask::drawing_text("Edit text:").enter_ends();
    const std::string before = geom::editable_text(a.entity().geom, cell).value_or("");
    next.edit_text = before;
    if (a.entity().dim()) {
        next.edit_prompt = geom::own_dim_text;
        // Escape normally keeps the typed text. In a dimension, this text would replace the
        // measured value.
        next.escape_drops_text = true;
    }
    do {
        a = co_await next;
        if (a.text() == trim_end(before)) co_return;
        // If the object turns out to be locked, the question comes again with what was typed.
        next.edit_text = a.text();
    } while (refuse_locked(a, index));
    const std::string typed(trim_end(a.text()));
    a.edit().change_entities({index},
                             [&](Entity& entity) { geom::set_text(entity.geom, typed, cell); });
}

}  // namespace quv::commands
