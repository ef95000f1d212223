#pragma once

#include <string>

#include "base/numbers.h"
#include "model/point.h"

namespace quv {

/// Formats the direction of a vector in degrees, counter-clockwise from the x axis. A direction
/// that would round to "360.00" gives "0.00".
inline std::string direction_text(P way, unsigned decimals) {
    const double degrees = full_turn_remainder(direction(way)) * 180 / pi;
    const double half = 0.5 * std::pow(10, -static_cast<double>(decimals));
    return format_fixed_decimals(degrees >= 360 - half ? 0 : degrees, decimals);
}

}  // namespace quv
