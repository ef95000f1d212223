#pragma once

#include "model/geometry/path.h"

namespace quv {

/// Calls `visit` with each segment of a polyline that may come within `reach` of a point, and with
/// the index of the segment. Skips the others after a quick comparison: a polyline can have a
/// hundred thousand segments, and this runs with every move of the pointer.
template <class Visit>
void for_each_segment_near(const Pline& pline, P point, double reach, Visit&& visit) {
    const std::size_t count = pline.segment_count();
    for (std::size_t i = 0; i < count; ++i) {
        const P a = pline.pts[i], b = pline.pts[i + 1 < pline.pts.size() ? i + 1 : 0];
        const double bulge = pline.bulge(i);
        if (bulge == 0) {
            const bool away = (a.x < point.x - reach && b.x < point.x - reach) ||
                              (a.x > point.x + reach && b.x > point.x + reach) ||
                              (a.y < point.y - reach && b.y < point.y - reach) ||
                              (a.y > point.y + reach && b.y > point.y + reach);
            if (!away) visit(PathSeg::line(a, b), i);
            continue;
        }
        // The whole arc lies within a circle around the middle of its chord.
        const P to_middle = midpoint(a, b) - point, chord = b - a;
        const double radius_squared = dot(chord, chord) / 4 * std::max(1.0, bulge * bulge);
        if (dot(to_middle, to_middle) > 2 * (radius_squared + reach * reach)) continue;
        visit(path::bulge_segment(a, b, bulge), i);
    }
}

}  // namespace quv
