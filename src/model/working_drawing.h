#pragma once

#include <string_view>

#include "model/edit.h"

// While a sheet or a block is edited, its entities are in a `Document` of their own, so that every
// command works on them as on the model. This document of a sheet and the whole drawing exchange
// all changes after every edit. That of a block is written back to the drawing when the block
// editor is closed. A file that is saved before that has its changes, too (`snapshot_document`).
namespace quv::working_drawing {

/// Returns an empty drawing with the layers, blocks, settings and current colour, linetype and
/// lineweight of `drawing`.
Document with_tables_of(const Document& drawing);

// --- sheets ---

/// Returns a document with the objects of one layout, in the same slots.
Document open_sheet(const Document& drawing, const Layout& layout);

/// Copies layers, blocks, settings and the looks of new objects from another open document of the
/// same drawing. Returns which of them were different.
Changes take_tables(Document& drawing, const Document& from);

// --- blocks ---

/// Returns a document with the objects of a block; nothing if there is no such block. A block that
/// was made on paper is edited in millimetres, like a sheet.
std::optional<Document> open_block(const Document& drawing, std::string_view name);

/// What the block editor gives back to the drawing.
struct EditedBlocks {
    /// All block definitions of the drawing after the edit, with the edited block and those that
    /// were added or changed meanwhile.
    BlockMap blocks;
    std::size_t left_out = 0;  // references that would make the block contain itself

    // These values go back to the drawing even if the changes of the block are discarded.
    LayerTable layers;
    Props settings;
    Document::CurrentProps current_props;
};
EditedBlocks edited_blocks(const Document& drawing, const Document& editor, std::string_view name);

enum class Definitions : std::uint8_t { Save, Discard };
/// Writes back what was edited in the block editor. `Definitions::Discard` leaves out block
/// definitions.
void take_back(EditContext& edit, const EditedBlocks& edited, Definitions definitions);

/// Returns the whole drawing as if the block editor had been closed and its changes saved.
Document snapshot_document(const Document& drawing, const Document& editor, std::string_view name);

}  // namespace quv::working_drawing
