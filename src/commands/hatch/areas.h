#pragma once

#include "commands/command.h"
#include "display/search/boundary.h"
#include "model/styles/hatch_settings.h"

// Functions with which the hatch commands find areas, and read the settings of a hatch.
namespace quv::commands {

namespace pick {
extern const PickRule hatch;
extern const PickRule closed;
}  // namespace pick

/// Asks the user for a point inside an area.
Prompt ask_place_inside(std::string text);
/// Returns the boundary of the area around a point. `blocks` is a cache, which a command keeps from
/// one click to the next.
Result<hatch::Boundary> area_around(const Answer& a, BlockContents& blocks, P point,
                                    hatch::AreaUse use);
/// Returns the settings of a hatch as the user sees them. If the hatch is annotative,
/// `HatchSettings::scale` is the scale of its pattern on paper.
HatchSettings looks_of(const Answer& a, EntityIndex index);
const StyleContext& styles_of(const Answer& a);
/// Returns the outlines of the selected objects. Leaves out objects that are not closed.
std::vector<hatch::Loop> closed_outlines(const Answer& a);

}  // namespace quv::commands
