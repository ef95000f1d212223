#pragma once

#include <vector>

#include "model/geometry/path.h"

// Measures lines and arcs by the simplest means, to check the results of the program's own geometry
// functions. Crossings are found by small steps along the segments, not by solving equations.
namespace quv::random_edits {

/// The line and arc segments of one object or of several objects. Each segment is a segment.
using Segments = std::vector<PathSeg>;

double length_of(const Segments& segments);
double distance_to(const Segments& segments, P point);
/// Returns nine points on each segment, including both of its ends.
std::vector<P> points_on(const Segments& segments);

/// Returns the points where segments cross segments of `others`. Leaves out touching and nearly
/// touching segments: each segment must go on beyond the crossing, until it is more than `margin`
/// away from the other one.
std::vector<P> crossings(const Segments& segments, const Segments& others, double margin);

}  // namespace quv::random_edits
