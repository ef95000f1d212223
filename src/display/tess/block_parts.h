#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// Divides references to very large blocks, such as attached drawings, into parts. A scene draws
// each part like a chunk of ordinary objects, and only if the part is in view. block_parts.cpp
// explains the steps.
namespace quv::tess {

/// The objects of a large block, divided into portions: groups of neighbouring objects that can be
/// drawn one by one.
struct BlockParts {
    Shared<Block> block;
    struct Portion {
        std::vector<std::uint32_t> objects;  // indices of the objects in the block, ascending
        BBox box;
        Depth depth;
        std::uint32_t steps = 0;  // greatest depth in the blocks that the objects show (depths.h)
        bool has_parts = false;   // whether the only object is a reference that is drawn in parts
    };
    std::vector<Portion> portions;
    std::uint32_t steps = 0;  // greatest depth at which any portion draws (depths.h)
};
/// Returns the portions into which a block is divided. Divides the block at the first call.
const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles);

/// A part of what a block reference shows: some portions of its block, or of a block inside that.
/// Each part is drawn by a chunk of the scene.
struct ReferencePart {
    std::shared_ptr<const BlockParts> block;
    std::size_t first, last;  // the portions from `first` on; `last` isn't included
    /// The inner references through which the reference in the drawing shows this block, the
    /// outermost first. Empty if the reference in the drawing shows the block directly.
    std::shared_ptr<const std::vector<Entity>> way;
    Affine placement;
    double scale = 1;
    BBox box;
    Depth depth;             // depth of the part among all that the reference shows
    std::uint32_t step = 0;  // the only depth that the part draws of inner blocks
};

/// Returns the block of a reference that is drawn in parts. Returns null for all other entities.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// Divides a block reference into parts. Each part has at most this number of portions.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
/// Returns the facts about the block whose objects a part shows.
const BlockFacts* block_of(const Entity& reference, const ReferencePart& part,
                           const StyleContext& styles);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
void collect_labels(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                    ColorWord color, std::vector<TextLabel>& labels);
/// Returns the bounding box of a part. It depends on the styles: texts have other sizes at another
/// annotation scale.
BBox bounds(const Entity& reference, const ReferencePart& part, const StyleContext& styles);
/// Calls `visit` for each object of a part, and for each inner reference through which the part is
/// shown.
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
