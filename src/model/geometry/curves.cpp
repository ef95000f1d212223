/*
 * Finds circles and arcs through three points, converts between directions and parameters of
 * ellipses, and splits, cleans and reverses polylines. The arc is built from the circle and the
 * circle from its centre, so a failure to find the centre passes up as an empty result. The
 * functions keep no state between calls.
 */
#include "model/geometry/geom.h"

namespace quv::geom {
namespace {

/// Returns the centre of the circle through three points. Returns nothing if they lie on a line,
/// within the rounding errors of their coordinates.
std::optional<P> circle_center(P p1, P p2, P p3) {
    const P to2 = p2 - p1, to3 = p3 - p1;
    const double doubled = 2 * cross(to2, to3);
    const double reach2 = length(to2), reach3 = length(to3);
    double largest = 0;
    for (const P p : {p1, p2, p3}) largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
    const double rounding = 8 * std::numeric_limits<double>::epsilon() * largest;
    const double noise = std::max(reach2 * reach3 * 1e-14, rounding * (reach2 + reach3));
    // Written as a negation so that NaN coordinates are rejected too: every comparison with NaN is
    // false.
    if (!(std::abs(doubled) > noise)) return {};
    const double square2 = dot(to2, to2), square3 = dot(to3, to3);
    // Works with offsets from p1, so that squaring large coordinates doesn't cost digits. For
    // (0,0), (2,0) and (0,2), `doubled` is 8 and both squares are 4, which gives (8,8) / 8 =
    // (1,1).
    return p1 +
           P{to3.y * square2 - to2.y * square3, to2.x * square3 - to3.x * square2} * (1 / doubled);
}

}  // namespace

std::optional<Circle> circle_through_points(P p1, P p2, P p3) {
    const auto center = circle_center(p1, p2, p3);
    if (!center || !finite(*center)) return {};
    return Circle{*center, distance(*center, p1)};
}

std::optional<Arc> arc_through_points(P p1, P p2, P p3) {
    const auto circle = circle_through_points(p1, p2, p3);
    if (!circle) return {};
    double from = direction(p1 - circle->c), to = direction(p3 - circle->c);
    const double middle = direction(p2 - circle->c);
    // If p2 comes after p3 when turning from p1, the arc must take the other way round. With p1 at
    // 0°, p2 at 270° and p3 at 90°, the ends are swapped, and the arc from 90° to 0° passes 270°.
    if (full_turn_remainder(middle - from) > full_turn_remainder(to - from) + 1e-12) {
        std::swap(from, to);
    }
    // On a huge circle, two different ends may have the same angle because of rounding errors. The
    // arc would then count as a full turn.
    if (full_turn_remainder(to - from) < 1e-9) return {};
    return Arc{circle->c, circle->r, from, to};
}

double ellipse_parameter(const Ellipse& ellipse, double direction) {
    const double angle = direction - ellipse.rot;
    // Parameter and direction differ unless the radii are equal or the point lies on an axis. With
    // rx = 2, ry = 1 and no rotation, the direction 45° gives atan2(2, 1), about 63.4°.
    return std::atan2(ellipse.rx * std::sin(angle), ellipse.ry * std::cos(angle));
}

double ellipse_direction(const Ellipse& ellipse, double parameter) {
    return ellipse.rot +
           std::atan2(ellipse.ry * std::sin(parameter), ellipse.rx * std::cos(parameter));
}

std::vector<P> ellipse_points(const Ellipse& ellipse, double start, double sweep, std::size_t n) {
    const P x = at_angle(ellipse.rot) * ellipse.rx;
    const P y = left_of(at_angle(ellipse.rot)) * ellipse.ry;
    // Avoids a division by zero below; n = 0 yields two points, like n = 1.
    n = std::max<std::size_t>(n, 1);
    std::vector<P> points(n + 1);
    for (std::size_t i = 0; i <= n; ++i) {
        const double t = start + static_cast<double>(i) * sweep / static_cast<double>(n);
        points[i] = ellipse.c + x * std::cos(t) + y * std::sin(t);
    }
    return points;
}

std::vector<Geom> polyline_pieces(const Pline& pline) {
    std::vector<Geom> pieces;
    pieces.reserve(pline.segment_count());
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        pieces.push_back(path::segment_geom(path::segment(pline, i)));
    }
    return pieces;
}

Pline without_doubles(const Pline& pline) {
    std::vector<P> points;
    std::vector<double> bulges;
    const std::size_t n = pline.pts.size();
    for (std::size_t i = 0; i < n; ++i) {
        const P here = pline.pts[i], next = pline.pts[(i + 1) % n];
        const bool ends = !pline.closed && i + 1 == n;
        // Drops the earlier of two equal vertices, because its bulge belongs to the tiny segment
        // that disappears. The last vertex of an open polyline starts no segment and stays.
        if (!ends && distance(here, next) <= point_tolerance({here, next})) continue;
        points.push_back(here);
        bulges.push_back(pline.bulge(i));
    }
    if (pline.bulges.empty()) bulges.clear();
    return {points, bulges, pline.closed};
}

std::vector<double> reversed_bulges(std::size_t vertices, std::span<const double> bulges,
                                    std::size_t first, std::size_t last) {
    std::vector<double> reversed;
    for (std::size_t j = first; j < last && vertices > 0; ++j) {
        // With 4 vertices, new segment 0 is old segment 2, and the closing segment 3 keeps its
        // place. Adding `vertices` twice keeps the unsigned difference from wrapping below zero.
        const std::size_t old = (2 * vertices - 2 - j % vertices) % vertices;
        // An arc bends to the other side when traversed backwards, hence the minus. A missing
        // bulge counts as 0.
        reversed.push_back(old < bulges.size() ? -bulges[old] : -0.0);
    }
    return reversed;
}

}  // namespace quv::geom
