#pragma once

#include "commands/piece_order.h"

namespace quv::commands {

/// What objects consist of; those without parts are left out.
struct Pieces {
    std::vector<Entity> pieces;
    std::vector<Whole> wholes;
    std::vector<std::size_t> grouped = {};  // pieces of blocks, whose groups are new ones …
    std::uint32_t groups = 0;               // … and how many these are, counted from 1
};
/// About how many there will be.
std::size_t count_pieces(const Document& document, const Picks& picks);
/// May work in the background. Pieces of each copy of a block have groups of their own.
Pieces pieces_of(const Document& document, Picks picks);

struct TakenApart {
    std::size_t objects = 0, pieces = 0;
};
/// Replaces objects by their pieces. What lay on an object lies on its pieces.
TakenApart put_in_place(const StepContext& here, Pieces found);

}  // namespace quv::commands
