#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

/// Returns the draw order that a new hatch with these loops needs to be visible on the fills below
/// it. Returns nothing if at most half of the hatched area lies on fills.
std::optional<std::int32_t> order_on_fills(const SearchContext& context,
                                           std::span<const Loop> loops);

}  // namespace quv::hatch
