#pragma once

#include <functional>
#include <memory>

#include "display/tess/block_table.h"

// A reference that shows very much, such as an attached plan, is drawn in parts: each
// like a chunk of loose objects, and only as far as it is in view.
namespace quv::tess {

/// The objects of a block in portions that can be drawn on their own.
struct BlockParts {
    std::string name;
    Shared<Block> block;
    /// Neighbours, in the order of the block.
    struct Portion {
        std::vector<std::uint32_t> objects;
        BBox box;
    };
    std::vector<Portion> portions;
    /// What is in none of them. Areas are drawn together with the reference itself,
    /// since they cover one another in the order of the block …
    std::vector<std::uint32_t> areas;
    /// … and references that show very much have parts of their own.
    std::vector<std::uint32_t> references;
    std::vector<std::pair<std::uint32_t, BBox>> covers;  // among the areas
    std::vector<BlockFacts::Height> heights;             // of all objects, if any covers others
};
const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles);

/// What a reference that is drawn in parts draws itself.
void for_each_area(const BlockFacts& facts, const StyleContext& styles,
                   const std::function<void(std::size_t object, bool has_parts)>& visit);

/// Some portions of a block as one reference shows them.
struct ReferencePart {
    std::shared_ptr<const BlockParts> block;
    std::size_t first, last;  // of its portions
    /// References inside the first one that lead to the block, the outermost first.
    std::shared_ptr<const std::vector<Entity>> way;
    Affine placement;
    double scale = 1;
    BBox box;
};

/// The block, when a reference to it has parts; else null.
const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles);
/// All that the reference shows but for areas, at most so many portions together.
std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions);
void draw_part(const Entity& reference, const ReferencePart& part, const StyleContext& styles,
               double tolerance, DisplaySink& sink, ColorWord color);
/// Also the references that lead to them.
void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit);

}  // namespace quv::tess
