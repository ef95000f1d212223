#pragma once

#include <string_view>

#include "model/edit.h"

// While a sheet or a block is edited, its entities stand in a drawing of their
// own, so that every command works on them as on the model. A sheet and the drawing
// exchange what has changed after every edit; a block gives it back when its editor is
// closed, or when a save needs everything in one piece.
namespace quv::working_drawing {

/// An empty drawing with the tables that a drawing and those made from it have in
/// common: layers, blocks, settings and the looks of new objects.
Document with_tables_of(const Document& drawing);

// --- sheets ---

/// The objects of one layout, in the slots that they have there.
Document open_sheet(const Document& drawing, const Layout& layout);

/// Takes over the tables that another open part of the same drawing has now, and says
/// which of them are others.
Changes take_tables(Document& drawing, const Document& from);

// --- blocks ---

/// Null when there is no such block. What only sheets show is edited like a sheet, in
/// millimetres.
std::optional<Document> open_block(const Document& drawing, std::string_view name);

/// What a drawing gets back from its block editor.
struct EditedBlocks {
    /// The drawing's definitions after the edit: the edited block, and those that were
    /// added or changed meanwhile.
    BlockMap blocks;
    std::size_t left_out = 0;  // references by which the block would contain itself

    // These are the drawing's own, whatever becomes of the block.
    LayerTable layers;
    Props settings;
    Document::CurrentProps current_props;
};
EditedBlocks edited_blocks(const Document& drawing, const Document& editor, std::string_view name);

enum class Definitions : std::uint8_t { Save, Discard };
void take_back(EditContext& edit, const EditedBlocks& edited, Definitions definitions);

/// The drawing as if the block editor had been closed and saved.
Document snapshot_document(const Document& drawing, const Document& editor, std::string_view name);

}  // namespace quv::working_drawing
