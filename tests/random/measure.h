#pragma once

#include <vector>

#include "model/geometry/path.h"

// Plain measuring of lines and arcs, to judge what the program's own geometry has
// made of them: it looks along the objects in small steps instead of solving for
// anything.
namespace quv::random_edits {

using Strokes = std::vector<PathSeg>;

double length_of(const Strokes& strokes);
double distance_to(const Strokes& strokes, P point);
/// Points all along, the ends of each stroke among them.
std::vector<P> points_on(const Strokes& strokes);

/// Places where strokes clearly pass through others: they come from one side, leave
/// by the other, and neither ends within `margin` of there.
std::vector<P> crossings(const Strokes& strokes, const Strokes& others, double margin);

}  // namespace quv::random_edits
