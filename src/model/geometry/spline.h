#pragma once

#include <span>
#include <vector>

#include "model/geom_kinds.h"

namespace quv::geom {

/// Chords as fine as cuts need them; with places, only those that reach there.
std::vector<P> fine_spline_points(const Spline& spline, std::span<const BBox> places = {});

}  // namespace quv::geom
