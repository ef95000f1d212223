#pragma once

#include <span>
#include <vector>

#include "model/geom_kinds.h"

namespace quv::geom {

/// Returns points along a spline for exact calculations, such as cutting the spline. The straight
/// lines between the points usually deviate from the spline by no more than a ten-millionth of its
/// size. If `places` is given, the points follow the spline closely only within these boxes.
std::vector<P> fine_spline_points(const Spline& spline, std::span<const BBox> places = {});

struct SplineMeasures {
    double area = 0;  // area enclosed by the curve and the line back to its start; < 0 if clockwise
    double length = 0;
};
SplineMeasures measures_of(const Spline& spline);
/// Whether a spline ends where it begins. The control points alone don't tell this, because a
/// spline may begin and end beside its first and last control point.
bool is_closed(const Spline& spline);

/// Returns the cubic spline that passes through all points. Needs at least two points, and
/// neighbours must not coincide. A closed spline returns to the first point.
Spline spline_through(std::vector<P> points, bool closed);

}  // namespace quv::geom
