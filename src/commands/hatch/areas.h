#pragma once

#include "commands/command.h"
#include "display/search/boundary.h"
#include "model/styles/hatch_settings.h"

// How hatch commands find the areas that they fill.
namespace quv::commands {

namespace pick {
extern const PickRule hatch;
extern const PickRule closed;
}  // namespace pick

/// Asks the user for a point inside an area.
Prompt ask_place_inside(std::string text);
/// Returns the boundary of the area around a point. `blocks` is a cache that all clicks of a
/// command share.
Result<hatch::Boundary> area_around(const Answer& a, BlockContents& blocks, P point,
                                    hatch::For use);
/// Returns the settings of a hatch as the user knows them. For an annotative hatch, the scale is
/// the one on paper.
HatchSettings looks_of(const Answer& a, EntityIndex index);
const StyleContext& styles_of(const Answer& a);
/// Returns the outlines of those selected objects that are closed.
std::vector<hatch::Loop> closed_outlines(const Answer& a);

}  // namespace quv::commands
