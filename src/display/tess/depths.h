#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/point.h"

// In which order the objects of a block are painted.
namespace quv::tess {

/// What lies at 0 joins the draw order of the reference that shows the block: its lines and texts
/// lie on all areas there. What others in the block cover lies deeper, among these areas. It is
/// painted step by step, the deepest first: in each step areas, then lines, then texts.
struct Depth {
    std::uint32_t areas = 0, lines = 0;

    static constexpr std::uint32_t most_apart = 256;
    /// Where hundreds of areas lie on one another they go by their order alone: all that share such
    /// a step are painted one after the other, as they follow in the block.
    bool goes_by_order() const { return areas >= most_apart; }
    friend auto operator<=>(const Depth&, const Depth&) = default;
};

/// An object of a block, as far as that depends on it.
struct PiledObject {
    std::int32_t order = 0;
    bool areas = false, lines = false, texts = false;
    bool only_arrows = false;  // among its areas: these are too small to hide one another
    std::uint32_t steps = 0;   // deeper than 0 in the block that it shows
    std::uint32_t bottom(const Depth& own) const { return areas ? own.areas + steps : own.lines; }
};

/// Empty when all lie at 0. `boxes` are those at every annotation scale. Areas that overlap have a
/// step each when they are to be `apart`; otherwise they are painted one after the other.
std::vector<Depth> depths_of(std::span<const PiledObject> objects, std::span<const BBox> boxes,
                             bool apart);

}  // namespace quv::tess
