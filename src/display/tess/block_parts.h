#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// A reference that shows very much, such as an attached plan, is drawn in parts: each
// like a chunk of loose objects, and only as far as it is in view.
namespace quv::tess {

/// The objects of a block in portions that can be drawn on their own.
struct BlockParts {
    Shared<Block> block;
    struct Portion {
        std::vector<std::uint32_t> objects;  // neighbours, in the order of the block
        BBox box;
        Depth depth;
        std::uint32_t steps = 0;  // deeper than 0 in the blocks that they show
        bool has_parts = false;   // it is one reference that shows very much itself
    };
    std::vector<Portion> portions;
    std::uint32_t steps = 0;  // below 0 of all portions together
};
const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles);

/// Some portions of a block as one reference shows them.
struct ReferencePart {
    std::shared_ptr<const BlockParts> block;
    std::size_t first, last;  // of its portions
    /// References inside the first one that lead to the block, the outermost first.
    std::shared_ptr<const std::vector<Entity>> way;
    Affine placement;
    double scale = 1;
    BBox box;
    Depth depth;             // in the first reference
    std::uint32_t step = 0;  // what it shows of the blocks that its objects show
};

/// The block, when a reference to it has parts; else null.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// All that the reference shows, at most so many portions together.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
/// What is known of its block.
const BlockFacts* block_of(const Entity& reference, const ReferencePart& part,
                           const StyleContext& styles);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
void collect_labels(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
                    ColorWord color, std::vector<TextLabel>& labels);
/// The box in these styles: texts have other sizes at another annotation scale.
BBox bounds(const Entity& reference, const ReferencePart& part, const StyleContext& styles);
/// Also the references that lead to them.
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
