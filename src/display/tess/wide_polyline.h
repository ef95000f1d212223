#pragma once

#include "display/tess/curves.h"

// Polylines with a width of their own, such as walls and tracks.
namespace quv::tess {

/// The sides of two segments run on to where they meet, unless that is further away from the
/// corner than this many half widths.
inline constexpr double mitre_limit = 4;

/// Fills each segment, and what is missing between them on the outer side of corners.
void draw_wide_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                        ColorWord color);
/// How far from its middle line it may show: as far as the sharpest corner.
inline double reach_beside(const Props& props) { return mitre_limit * half_width(props); }
/// Where its corners end outside.
void add_corners(BBox& box, const Pline& pline, double half_width);

}  // namespace quv::tess
