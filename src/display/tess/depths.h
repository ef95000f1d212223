#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/point.h"

// Decides in which order the objects of a block are painted.
//
// The problem: a drawing is painted in three passes: first its areas, then its lines, then its
// texts. The objects of a block take part in these passes, so that its lines lie on the fills
// around the block reference. But inside the block, a line may lie below a wipeout. In the pass for
// lines, this line would be painted too late: it would be visible on the wipeout.
//
// The solution: such an object is painted earlier. Its depth says how early:
// - Depth 0 is painted in the three passes of the drawing.
// - Greater depths are painted during the pass for areas. The greatest depth comes first. At each
//   depth, areas come first, then lines, then texts.
//
// An example: a block has a line, a wipeout on the line, and a text on the wipeout.
//
//    object    draw order   depth   painted
//    text      2            0       last, with the texts of the drawing
//    wipeout   1            1       second, together with the frame around it
//    line      0            2       first
namespace quv::tess {

/// How early an object of a block is painted: one number for its areas, and one for its lines and
/// texts. Objects with depth 0 lie on top, and are painted together with the rest of the drawing.
/// Objects with greater depths are painted earlier.
struct Depth {
    std::uint32_t areas = 0, lines = 0;

    static constexpr std::uint32_t most_apart = 256;
    /// Whether areas with this depth may overlap. Then they are painted one by one, in their order
    /// in the block. This happens only where more than 256 areas lie on one another.
    bool goes_by_order() const { return areas >= most_apart; }
    friend auto operator<=>(const Depth&, const Depth&) = default;
};

/// What `depths_of` has to know about an object of a block: its draw order, and what it draws.
struct DepthObject {
    std::int32_t order = 0;
    bool areas = false, lines = false, texts = false;
    bool only_arrows = false;  // whether its only areas are arrowheads, too small to hide objects
    /// For a block reference, the greatest depth of an object in its block. The object with the
    /// greatest depth is painted first.
    std::uint32_t max_inner_depth = 0;
    /// Returns the greatest depth of everything that the object draws, which is the depth of what
    /// is painted first. For a block reference, the objects in its block count, too. `own` is the
    /// depth of the object itself.
    std::uint32_t bottom(const Depth& own) const {
        return areas ? own.areas + max_inner_depth : own.lines;
    }
};

/// Returns for each object of a block how early it is painted (`Depth`). Returns an empty list if
/// all depths are 0. `boxes` are the bounding boxes of the objects. They must contain the objects
/// at every annotation scale. If `apart` is true, areas that overlap get different depths.
/// Otherwise they may share a depth, and have to be painted in their order in the block.
std::vector<Depth> depths_of(std::span<const DepthObject> objects, std::span<const BBox> boxes,
                             bool apart);

}  // namespace quv::tess
