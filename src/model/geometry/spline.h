#pragma once

#include <span>
#include <vector>

#include "model/geom_kinds.h"

namespace quv::geom {

/// Chords as fine as cuts need them; with places, only those that reach there.
std::vector<P> fine_spline_points(const Spline& spline, std::span<const BBox> places = {});

/// The cubic curve that passes through all points: at least two, and no neighbours in one place.
/// A closed one comes back to the first.
Spline spline_through(std::vector<P> points, bool closed);

}  // namespace quv::geom
