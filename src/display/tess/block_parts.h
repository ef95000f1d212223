#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// Divides block references that show very many objects, such as attached drawings, into parts. A
// scene draws each part like a chunk of ordinary objects, and only if it is in view.
// block_parts.cpp begins with an example.
namespace quv::tess {

/// The objects of a large block, divided into portions that can be drawn one by one.
struct BlockParts {
    Shared<Block> block;
    struct Portion {
        std::vector<std::uint32_t> objects;  // indices in the block, ascending
        BBox box;
        Depth depth;
        std::uint32_t steps = 0;  // greatest depth (depths.h) in blocks that the objects show
        bool has_parts = false;   // the only object is a reference with parts of its own
    };
    std::vector<Portion> portions;
    std::uint32_t steps = 0;  // greatest depth of all portions
};
/// Returns the portions of a block. Makes them at the first call.
const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles);

/// Some portions of a block, as a block reference shows them. A chunk of a scene draws one such
/// part.
struct ReferencePart {
    std::shared_ptr<const BlockParts> block;
    std::size_t first, last;  // range of portions of the block
    /// The references that lead from the reference in the drawing to the block, the outermost
    /// first. Empty if that reference shows the block itself.
    std::shared_ptr<const std::vector<Entity>> way;
    Affine placement;
    double scale = 1;
    BBox box;
    Depth depth;             // depth of its objects in the whole reference
    std::uint32_t step = 0;  // of inner blocks, the part draws only this depth
};

/// Returns the block that a reference shows, if it is drawn in parts; else null.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// Returns all parts of a block reference. Each part has at most this number of portions.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
/// Returns what is known of the block to which a part belongs.
const BlockFacts* block_of(const Entity& reference, const ReferencePart& part,
                           const StyleContext& styles);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
void collect_labels(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                    ColorWord color, std::vector<TextLabel>& labels);
/// Returns the bounding box of a part. It depends on the styles: texts have other sizes at another
/// annotation scale.
BBox bounds(const Entity& reference, const ReferencePart& part, const StyleContext& styles);
/// Calls `visit` for each object of a part, and for each reference that leads to them.
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
