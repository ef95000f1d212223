#pragma once

#include <vector>

#include "model/geometry/path.h"

// Measures lines and arcs by the simplest means, to check what the program's own geometry has made
// of them. Crossings are found by small steps along the segments, not by solving equations.
namespace quv::random_edits {

/// The line and arc segments of one object or of several objects. Each segment is a stroke.
using Strokes = std::vector<PathSeg>;

double length_of(const Strokes& strokes);
double distance_to(const Strokes& strokes, P point);
/// Returns nine points on each segment, with both of its ends.
std::vector<P> points_on(const Strokes& strokes);

/// Returns the points where strokes cross others. At a crossing, the stroke lies more than `margin`
/// away from the other one on either side, and neither of them ends within `margin`.
std::vector<P> crossings(const Strokes& strokes, const Strokes& others, double margin);

}  // namespace quv::random_edits
