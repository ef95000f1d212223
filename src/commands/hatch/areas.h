#pragma once

#include "commands/command.h"
#include "display/search/boundary.h"

// How hatch commands get their areas.
namespace quv::commands {

namespace pick {
extern const PickRule hatch;
extern const PickRule closed;
}  // namespace pick

/// For a place inside an area.
Prompt ask_place_inside(std::string text, ask::Options options = {});
/// `blocks` serves all clicks of a command.
Result<hatch::Boundary> area_around(const Answer& a, BlockContents& blocks, P point,
                                    hatch::Islands islands);
/// By which an annotative hatch shows its scale and spacing larger than it has them.
double shown_per_stored(const Answer& a, const Entity& hatch);
/// Of those objects that are closed.
std::vector<hatch::Loop> closed_outlines(const Answer& a);

}  // namespace quv::commands
