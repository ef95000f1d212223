#pragma once

#include "display/tess/curves.h"

// Draws polylines with a width, such as walls and tracks.
namespace quv::tess {

/// The longest permitted tip of a corner, in half widths of the polyline. The tip is the point
/// where the outer sides of two segments meet. If it lies farther away from the vertex than this,
/// the corner is cut off.
inline constexpr double mitre_limit = 4;

/// Draws a polyline with a width: fills its segments, and the gaps between them on the outside of
/// corners.
void draw_wide_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                        ColorWord color);
/// Returns how far a wide polyline may reach beside its centre line: as far as the tip of the
/// sharpest corner.
inline double reach_beside(const Props& props) { return mitre_limit * half_width(props); }
/// Extends a box by the tips of all corners of a wide polyline.
void add_corners(BBox& box, const Pline& pline, double half_width);

}  // namespace quv::tess
