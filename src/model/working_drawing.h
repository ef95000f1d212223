#pragma once

#include <string_view>

#include "model/edit.h"

// While a sheet or a block is being edited, its objects are in a `Document` of their own. So every
// command works on them as on the model.
//
// The document of a sheet and the whole drawing exchange all changes after every edit. The document
// of a block is written back to the drawing when the block editor is closed. If the drawing is
// saved before that, the file gets the changes of the open block, too (`snapshot_document`).
namespace quv::working_drawing {

/// Returns an empty drawing with the layers, blocks, settings and current colour, linetype and
/// lineweight of `drawing`.
Document with_tables_of(const Document& drawing);

// --- sheets ---

/// Returns a document with the objects of one layout. Each object has the same slot as in the
/// layout.
Document open_sheet(const Document& drawing, const Layout& layout);

/// Copies layers, blocks, settings and the colour, linetype and lineweight of new objects from the
/// document `from`. Both documents belong to the same drawing. Returns which of these were
/// different.
Changes take_tables(Document& drawing, const Document& from);

// --- blocks ---

/// Returns a document with the objects of a block; nothing if there is no such block. A block that
/// was made on a sheet is edited in millimetres, like a sheet.
std::optional<Document> open_block(const Document& drawing, std::string_view name);

/// The changes that the block editor writes back to the drawing.
struct EditedBlocks {
    /// All block definitions of the drawing, including the edited block and all definitions that
    /// were added or changed in the block editor.
    BlockMap blocks;
    /// Number of references that were removed because the block would contain itself.
    std::size_t left_out = 0;

    // The drawing gets the following values even if the user discards the changes of the block.
    LayerTable layers;
    Props settings;
    Document::CurrentProps current_props;
};
EditedBlocks edited_blocks(const Document& drawing, const Document& editor, std::string_view name);

enum class Definitions : std::uint8_t { Save, Discard };
/// Writes the changes of the block editor back to the drawing. With `Definitions::Discard`, writes
/// back only the layers, the settings, and the current colour, linetype and lineweight.
void take_back(EditContext& edit, const EditedBlocks& edited, Definitions definitions);

/// Returns the whole drawing as if the block editor had been closed and its changes saved.
Document snapshot_document(const Document& drawing, const Document& editor, std::string_view name);

}  // namespace quv::working_drawing
