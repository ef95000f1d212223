#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/point.h"

// The order in which the objects of a block are painted.
//
// The problem: a drawing is painted in layers: first its areas, then its lines, then its texts. So
// lines show on fills. Most objects of a block are painted with those around the reference. But in
// a block, an object may lie below a wipeout or a fill. It has to be painted before that, so not
// with the other lines of the drawing.
//
// So each object of a block has a depth. Depth 0 is painted with the drawing around the reference.
// Greater depths are painted among the areas there, the greatest first. At each depth, areas come
// first, then lines, then texts.
//
// An example: a block has a line, a wipeout on the line, and a text on the wipeout. The text has
// the depth 0, the wipeout with its frame 1, and the line 2. So the line is painted first, then the
// wipeout, then its frame, and at last the text.
namespace quv::tess {

/// The depth of an object in its block: that of its areas, and that of its lines and texts. Depth 0
/// lies on top, together with the drawing around the block reference.
struct Depth {
    std::uint32_t areas = 0, lines = 0;

    static constexpr std::uint32_t most_apart = 256;
    /// Whether areas of this depth are painted one after another, in their order in the block. That
    /// is so where more than 256 areas lie on one another: these don't get a depth each.
    bool goes_by_order() const { return areas >= most_apart; }
    friend auto operator<=>(const Depth&, const Depth&) = default;
};

/// What `depths_of` has to know of an object of a block: its draw order, and what it draws.
struct PiledObject {
    std::int32_t order = 0;
    bool areas = false, lines = false, texts = false;
    bool only_arrows = false;  // its only areas are arrowheads, too small to hide each other
    std::uint32_t steps = 0;   // greatest depth in the block that the object shows
    /// Returns the greatest depth at which the object draws anything, if `own` is its depth.
    std::uint32_t bottom(const Depth& own) const { return areas ? own.areas + steps : own.lines; }
};

/// Returns the depth of each object; an empty list if all of them are 0. `boxes` contain the
/// objects at every annotation scale. If `apart`, areas that overlap have different depths.
/// Otherwise they may share one, and have to be painted in their order in the block.
std::vector<Depth> depths_of(std::span<const PiledObject> objects, std::span<const BBox> boxes,
                             bool apart);

}  // namespace quv::tess
