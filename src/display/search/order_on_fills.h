#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

/// The draw order in which a new hatch over these loops lies on the fills below it and still
/// shows; none where half of it has no fill below.
std::optional<std::int32_t> order_on_fills(const SearchContext& context,
                                           std::span<const Loop> loops);

}  // namespace quv::hatch
