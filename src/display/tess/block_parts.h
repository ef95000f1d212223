#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// A reference that shows very much, such as an attached plan, is drawn in parts: each
// like a chunk of loose objects, and only as far as it is in view.
namespace quv::tess {

/// The objects of a block in portions that can be drawn on their own, one after the other: what
/// covers others comes later.
struct BlockParts {
    std::string name;
    Shared<Block> block;
    struct Portion {
        std::vector<std::uint32_t> objects;  // neighbours, in the order of the block
        BBox box;
        bool has_parts = false;   // it is one reference that shows very much itself
        bool is_covered = false;  // and others may hide what its parts show
    };
    std::vector<Portion> portions;
    std::vector<std::pair<std::uint32_t, BBox>> covers;  // what hides lines of others
    std::vector<BlockFacts::Height> heights;             // of all objects, if any does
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
    /// Objects on the way above which others lie: these hide lines of the part, too.
    struct Below {
        std::shared_ptr<const BlockParts> block;
        std::uint32_t object;
        Affine placement;
    };
    std::vector<Below> below;
};

/// The block, when a reference to it has parts; else null.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// All that the reference shows, at most so many portions together.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
/// Makes what all parts of a block share.
void prepare(const ReferencePart& part, const StyleContext& styles);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
/// The box in these styles: texts have other sizes at another annotation scale.
BBox bounds(const ReferencePart& part, const StyleContext& styles);
/// The same in the block; `inside` are the styles there.
BBox bounds(const BlockParts::Portion& portion, const Block& block, const StyleContext& inside);
/// Also the references that lead to them, and what may hide their lines.
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
