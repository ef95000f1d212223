/*
 * Turns arcs, polylines, donuts, ellipses and splines into chords, which are either sent to a sink
 * or returned as points. `chord_count` chooses how fine the arcs, donuts and ellipses are, and
 * `arc_points` steps along them. Donuts and ellipses step around a unit circle at the origin and
 * scale each ray themselves.
 */
#include "display/tess/curves.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "display/tess/wide_polyline.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"

namespace quv::tess {
// A chord over the angle 2 * half lies at most r * (1 - cos(half)) away from its arc, so setting
// this equal to the tolerance gives `half`. For r = 100 and a tolerance of 1, half is about
// 0.1415, and a full circle needs ceil(22.2) = 23 chords. The upper limit of 2048 takes precedence
// over the tolerance, and `least` must not exceed it.
unsigned chord_count(double sweep, double r, double tolerance, unsigned least) {
    if (!(tolerance < r)) return least;
    const double half = std::acos(std::clamp(1 - tolerance / r, -1.0, 1.0));
    // A tolerance of 0 gives an angle of 0, which must not become a divisor below.
    if (!(2 * half > 1e-6)) return 512;
    const double count = std::ceil(std::abs(sweep) / (2 * half));
    return saturate<unsigned>(std::clamp(count, static_cast<double>(least), 2048.0));
}

void draw_arc(DisplaySink& sink, P c, double r, double start, double sweep, double tolerance,
              ColorWord color) {
    arc_points(c, r, start, sweep, chord_count(sweep, r, tolerance), LineChain(sink, color));
}

void draw_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                   ColorWord color) {
    if (half_width > 0) return draw_wide_polyline(sink, pline, half_width, tolerance, color);
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        // The last segment of a closed polyline leads back to point 0.
        const P a = pline.pts[i], b = pline.pts[i + 1 < pline.pts.size() ? i + 1 : 0];
        if (pline.bulge(i) == 0) {
            sink.line(a, b, color);
            continue;
        }
        const PathSeg seg = path::bulge_segment(a, b, pline.bulge(i));
        if (seg.arc) {
            draw_arc(sink, seg.c, seg.r, seg.start, seg.sweep, tolerance, color);
        } else {
            sink.line(a, b, color);
        }
    }
}

void draw_donut(DisplaySink& sink, const Donut& donut, double tolerance, ColorWord color) {
    std::optional<P> last;
    // The outer radius sets the count, since the same angle strays less from the smaller inner
    // circle. The first ray has no predecessor, so n + 1 rays give n sectors of two triangles
    // each.
    arc_points({}, 1, 0, 2 * pi, chord_count(2 * pi, donut.ro, tolerance), [&](P ray) {
        if (last) {
            const P i1 = donut.c + *last * donut.ri, o1 = donut.c + *last * donut.ro;
            const P i2 = donut.c + ray * donut.ri, o2 = donut.c + ray * donut.ro;
            sink.triangle(i1, o1, o2, color);
            sink.triangle(i1, o2, i2, color);
        }
        last = ray;
    });
}

std::vector<P> ellipse_chords(const Ellipse& e, double tolerance) {
    const double start = e.full() ? 0 : *e.a1;
    const double sweep = e.full() ? 2 * pi : sweep_between(*e.a1, *e.a2);
    // The larger radius is enough, because squeezing a circle into the ellipse never moves a chord
    // farther from its curve.
    const unsigned count = chord_count(sweep, std::max(e.rx, e.ry), tolerance);
    const P u = at_angle(e.rot) * e.rx, v = left_of(at_angle(e.rot)) * e.ry;
    std::vector<P> points;
    points.reserve(count + 1);
    arc_points({}, 1, start, sweep, count,
               [&](P ray) { points.push_back(e.c + u * ray.x + v * ray.y); });
    return points;
}

std::vector<P> spline_chords(const Spline& spline, double tolerance, std::span<const BBox> places) {
    if (spline.pts.size() < 2) return {};
    return geom::spline_points(spline, tolerance, 2000, places);
}

std::vector<P> polyline_chords(const Pline& pline, double tolerance, unsigned arc_chords) {
    std::vector<P> points;
    if (pline.pts.empty()) return points;
    points.reserve(pline.pts.size() + 1);
    points.push_back(pline.pts.front());
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        const PathSeg seg = path::segment(pline, i);
        if (seg.arc) {
            // `arc_chords` must be at least 1, because the count is used as a divisor.
            const unsigned count = chord_count(seg.sweep, seg.r, tolerance, arc_chords);
            // Leaves out the ends of the arc that were calculated. The stored vertices take their
            // place, since they are exact.
            unsigned at = 0;
            // With a count of 4, the calls 0 to 4 arrive, and just 1, 2 and 3 are kept.
            arc_points(seg.c, seg.r, seg.start, seg.sweep, count, [&](P p) {
                if (at++ % count != 0) points.push_back(p);
            });
        }
        points.push_back(pline.pts[(i + 1) % pline.pts.size()]);
    }
    return points;
}

// A missing or negative width gives 0, which `draw_polyline` draws as thin lines.
double half_width(const Props& props) {
    if (!props.present()) return 0;
    return std::max(props.number(stored::constant_width).value_or(0), 0.0) * 0.5;
}

}  // namespace quv::tess
