#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// Divides references to very large blocks, such as attached drawings, into parts. A scene draws
// each part like a chunk of ordinary objects, and only if the part is in view. block_parts.cpp
// explains the steps.
namespace quv::tess {

/// The objects of a large block, divided into portions. A portion is a group of neighbouring
/// objects. Each portion can be drawn without the others.
struct BlockParts {
    Shared<Block> block;
    struct Portion {
        std::vector<std::uint32_t> objects;  // indices of the objects in the block, ascending
        BBox box;
        Depth depth;
        /// If the objects are block references, the greatest depth of an object in their blocks.
        /// The depth says how early an object is painted: the object with the greatest depth comes
        /// first (depths.h).
        std::uint32_t max_inner_depth = 0;
        /// Whether the portion consists of a single reference, which shows another very large
        /// block. That block is divided into portions, too.
        bool has_parts = false;
    };
    std::vector<Portion> portions;
    /// The greatest depth of an object in the block. The object with the greatest depth is painted
    /// first (depths.h), so that other objects can cover it.
    std::uint32_t max_depth = 0;
};
/// Returns the portions into which a block is divided: groups of neighbouring objects. Divides the
/// block at the first call.
const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles);

/// A part of what a block reference shows: some portions of its block, or of a block inside that.
/// Each part is drawn by a chunk of the scene.
struct ReferencePart {
    std::shared_ptr<const BlockParts> block;
    std::size_t first, last;  // the portions of `block` from index `first` to `last` - 1
    /// If the block lies inside other blocks, the drawing shows it through several references. This
    /// list has all of them except the outermost one, which lies in the drawing itself. They are in
    /// the order from the outside to the inside. Empty if the reference in the drawing shows the
    /// block directly.
    std::shared_ptr<const std::vector<Entity>> way;
    Affine placement;
    double scale = 1;
    BBox box;
    Depth depth;  // the depth at which the part is painted in the reference (depths.h)
    /// The part may contain smaller block references. Of the objects in their blocks, it draws only
    /// those with this depth, which says how early an object is painted (depths.h).
    std::uint32_t inner_depth = 0;
};

/// Returns the block of a reference that is drawn in parts. Returns null for all other entities.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// Divides a reference to a very large block into parts. The block is already divided into
/// portions, which are groups of neighbouring objects. A part shows one or several portions, but at
/// most as many as the number `portions`.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
/// Returns the facts about the block to which the objects of `part` belong. `part` is a part of a
/// large block reference.
const BlockFacts* block_of(const Entity& reference, const ReferencePart& part,
                           const StyleContext& styles);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
void collect_labels(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                    ColorWord color, std::vector<TextLabel>& labels);
/// Returns the bounding box of a part of a large block reference. It depends on the styles: texts
/// have other sizes at another annotation scale.
BBox bounds(const Entity& reference, const ReferencePart& part, const StyleContext& styles);
/// Calls `visit` for each object that a part of a large block reference draws. Also visits the
/// inner block references that contain these objects (`part.way`).
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
