#pragma once

#include "commands/command.h"
#include "display/search/boundary.h"
#include "model/styles/hatch_settings.h"

// How hatch commands get their areas.
namespace quv::commands {

namespace pick {
extern const PickRule hatch;
extern const PickRule closed;
}  // namespace pick

/// For a place inside an area.
Prompt ask_place_inside(std::string text);
/// `blocks` serves all clicks of a command.
Result<hatch::Boundary> area_around(const Answer& a, BlockContents& blocks, P point,
                                    hatch::For use);
/// The settings of a hatch as users know them: of an annotative one, the scale on paper.
HatchSettings looks_of(const Answer& a, EntityIndex index);
const StyleContext& styles_of(const Answer& a);
/// Of those objects that are closed.
std::vector<hatch::Loop> closed_outlines(const Answer& a);

}  // namespace quv::commands
