#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

/// Returns the draw order that a new hatch over these loops needs, so that it shows on the fills
/// below it. Absent if at least half of the area has no fill below.
std::optional<std::int32_t> order_on_fills(const SearchContext& context,
                                           std::span<const Loop> loops);

}  // namespace quv::hatch
