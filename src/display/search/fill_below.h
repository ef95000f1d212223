#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

/// The uppermost fill on which an area lies: its edges may be those of the fill. With
/// several areas, the uppermost one of them all.
std::optional<EntityIndex> fill_below(const Sight& sight, std::span<const Loop> loops);

}  // namespace quv::hatch
