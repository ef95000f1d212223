#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "model/document.h"

namespace quv {

using BlockSet = std::set<std::string, std::less<>>;
/// The blocks that show in a part of a drawing, at any depth: in the model, or on all sheets.
enum class ShownIn : std::uint8_t { Model, Sheets };
BlockSet blocks_shown_in(const Document& drawing, ShownIn where);
BlockSet blocks_shown_in(const Document& drawing);  // in either

/// Those of which something can be seen in the model or on a sheet, as far as layers tell.
BlockSet visible_blocks(const Document& drawing);

/// The names of layers that are off and hide a block of which other programs show parts: those on
/// layers that are on.
std::vector<std::string> layers_hiding_blocks(const Document& drawing);

/// Those that some objects show, at any depth. Whoever measures these alone doesn't wait for the
/// attached plans beside them.
BlockMap blocks_shown_by(std::vector<std::span<const Entity>> lists, const BlockMap& blocks);
BlockMap blocks_shown_by(const Document& drawing, std::span<const EntityIndex> objects);

/// The other way round: with some blocks, those that show one of them, at any depth.
BlockSet blocks_showing(const BlockMap& blocks, BlockSet some);

/// In older files no block says whether it was made for paper. It was when only sheets show it, and
/// all at scale 1: who places a detail of the model there scales it.
BlockSet drawn_for_paper(const Document& older);

}  // namespace quv
