#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "model/document.h"

namespace quv {

using BlockSet = std::set<std::string, std::less<>>;
/// Whether a block shows in the model, or on any of the sheets.
enum class ShownIn : std::uint8_t { Model, Sheets };
/// Returns the names of the blocks that the model shows, or that the sheets show, at any depth.
BlockSet blocks_shown_in(const Document& drawing, ShownIn where);
/// Returns the names of the blocks that the model or a sheet shows, at any depth.
BlockSet blocks_shown_in(const Document& drawing);

/// Returns the names of the blocks that show in the model or on a sheet, as far as layers decide:
/// the layer of a reference must show, and that of at least one object in the block.
BlockSet visible_blocks(const Document& drawing);

/// Returns the names of layers that are off and thereby hide whole block references. Other programs
/// show such references in part: they hide only the block's objects on layers that are off.
std::vector<std::string> layers_hiding_blocks(const Document& drawing);

/// Returns the blocks that these objects show, at any depth. Work on these objects goes faster with
/// this smaller map, since it leaves out other blocks, such as large attached drawings.
BlockMap blocks_shown_by(std::vector<std::span<const Entity>> lists, const BlockMap& blocks);
BlockMap blocks_shown_by(const Document& drawing, std::span<const EntityIndex> objects);

/// Returns the names of the blocks `some`, and of all blocks that show one of them at any depth.
BlockSet blocks_showing(const BlockMap& blocks, BlockSet some);

/// Returns the names of the blocks that an older drawing made on paper. Older files don't store
/// this. A block counts as made on paper if only sheets show it, and all references to it have
/// scale 1: a detail of the model would be scaled to fit on a sheet.
BlockSet drawn_for_paper(const Document& older);

}  // namespace quv
