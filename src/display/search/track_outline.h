#pragma once

#include "display/hatch/hatch.h"
#include "display/search/track.h"

namespace quv::hatch {

/// What bounds the area around which a track leads, counter-clockwise. What is too narrow for its
/// disc belongs to the area, but for ways that lead to other places where the disc has room. Lines
/// that end within `gap` of each other meet; the loop is at most `error` from them.
Loop area_within(const Track& track, Lines& lines, double gap, double error);

/// The corners of what a track leads around, either way; its disc is as small as the gap.
Loop corners_of(const Track& track);

}  // namespace quv::hatch
