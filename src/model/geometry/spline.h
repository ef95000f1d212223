#pragma once

#include <span>
#include <vector>

#include "model/geom_kinds.h"

namespace quv::geom {

/// Chords as fine as cuts need them; with places, only those that reach there.
std::vector<P> fine_spline_points(const Spline& spline, std::span<const BBox> places = {});

struct SplineMeasures {
    double area = 0;  // between the curve and the line from its end to its start; < 0 if clockwise
    double length = 0;
};
SplineMeasures measures_of(const Spline& spline);
/// Whether the curve ends where it begins. The control points alone don't tell that, since a curve
/// may begin and end beside them.
bool is_closed(const Spline& spline);

/// The cubic curve that passes through all points: at least two, and no neighbours in one place.
/// A closed one comes back to the first.
Spline spline_through(std::vector<P> points, bool closed);

}  // namespace quv::geom
