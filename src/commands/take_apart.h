#pragma once

#include "commands/piece_order.h"

namespace quv::commands {

/// The pieces of the objects that EXPLODE takes apart. Objects without pieces are not listed.
struct Pieces {
    std::vector<Entity> pieces;
    std::vector<Whole> wholes;
    /// Indices in `pieces` of those pieces that were members of a group inside an exploded block.
    /// Their group numbers from 1 to `groups` are provisional, and `put_in_place` replaces them by
    /// new groups of the drawing.
    std::vector<std::size_t> grouped = {};
    std::uint32_t groups = 0;
};
/// Estimates how many pieces these objects have.
std::size_t count_pieces(const Document& document, const Picks& picks);
/// Returns the pieces of objects. May run on another thread. If several references show a block
/// with a group, the pieces of each reference get a group of their own.
Pieces pieces_of(const Document& document, Picks picks);

struct TakenApart {
    std::size_t objects = 0, pieces = 0;
};
/// Replaces the objects by the pieces that `pieces_of` has returned. The pieces take the place of
/// their object in the draw order: above the hatches on which the object lay, and below the hatches
/// that lay on the object.
TakenApart put_in_place(const StepContext& here, Pieces found);

}  // namespace quv::commands
