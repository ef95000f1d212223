#pragma once

#include "commands/piece_order.h"

namespace quv::commands {

/// The pieces into which EXPLODE takes objects apart. Objects without pieces are left out.
struct Pieces {
    std::vector<Entity> pieces;
    std::vector<Whole> wholes;
    /// Indices of pieces that belong to a group in their block. Until `put_in_place`, their groups
    /// have the numbers from 1 to `groups`.
    std::vector<std::size_t> grouped = {};
    std::uint32_t groups = 0;
};
/// Estimates how many pieces these objects have.
std::size_t count_pieces(const Document& document, const Picks& picks);
/// Returns the pieces of objects. May run on another thread. If a block is shown several times, the
/// groups in it become separate groups for each copy.
Pieces pieces_of(const Document& document, Picks picks);

struct TakenApart {
    std::size_t objects = 0, pieces = 0;
};
/// Replaces objects by their pieces. Objects that covered an object cover its pieces.
TakenApart put_in_place(const StepContext& here, Pieces found);

}  // namespace quv::commands
