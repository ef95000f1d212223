#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "model/document.h"

namespace quv {

using BlockSet = std::set<std::string, std::less<>>;
/// Selects the blocks that are used in the model, or those that are used on any sheet.
enum class ShownIn : std::uint8_t { Model, Sheets };
/// Returns the names of the blocks that are used in the model, or on the sheets. A block is used if
/// an object there has a reference to it, directly or through other blocks.
BlockSet blocks_shown_in(const Document& drawing, ShownIn where);
/// Returns the names of the blocks that are used in the model or on a sheet, directly or through
/// other blocks.
BlockSet blocks_shown_in(const Document& drawing);

/// Returns the names of the blocks that are visible in the model or on a sheet. A block is visible
/// if its reference lies on a visible layer, and at least one object in the block does, too.
BlockSet visible_blocks(const Document& drawing);

/// Returns the names of layers that are off and thereby hide whole block references. In other
/// programs, the objects of such a reference stay visible if they lie on other layers.
std::vector<std::string> layers_hiding_blocks(const Document& drawing);

/// Returns the blocks to which these objects have references, directly or through other blocks.
/// Work on these objects is faster with this smaller map, because it lacks all other blocks, such
/// as large attached drawings.
BlockMap blocks_shown_by(std::vector<std::span<const Entity>> lists, const BlockMap& blocks);
BlockMap blocks_shown_by(const Document& drawing, std::span<const EntityIndex> objects);

/// `some` has names of blocks. Returns these names, and the names of all blocks that contain one of
/// these blocks at any depth.
BlockSet blocks_showing(const BlockMap& blocks, BlockSet some);

/// Returns the names of the blocks of an older drawing whose objects were drawn on a sheet, in
/// millimetres of paper. Older files don't store this. So a block counts as drawn on a sheet if it
/// is used only on sheets, and only with the scale 1. A block that was drawn in the model would
/// have another scale, to fit on the sheet.
BlockSet drawn_for_paper(const Document& older);

}  // namespace quv
