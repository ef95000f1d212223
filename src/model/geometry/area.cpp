/*
 * Measures area and perimeter of geometry and tests whether a point lies in a polygon.
 * `area_perimeter` chooses the formula by the kind of geometry and rounds the raw results with a
 * tolerance that follows from the coordinates. Outlines are summed as signed triangles plus signed
 * arc segments, so the sign is dropped only after the whole sum.
 */
#include <array>

#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

namespace quv::geom {
namespace {

/// Returns `angle` − sin(`angle`), also for small angles, where the subtraction would lose digits.
double angle_minus_sine(double angle) {
    if (std::abs(angle) >= 0.01) return angle - std::sin(angle);
    // Uses the series x³/6 − x⁵/120 + x⁷/5040. At the limit of 0.01, the first omitted term is
    // below 2e-17 of the result, less than a double can resolve.
    const double square = angle * angle;
    return angle * square * (1.0 / 6 - square * (1.0 / 120 - square / 5040));
}

/// Returns the area between an arc and its chord; a negative one if the arc runs clockwise.
double segment_area(double r, double sweep) { return r * r * angle_minus_sine(sweep) / 2; }

class EllipseLength {
  public:
    EllipseLength(double rx, double ry) : rx_(rx), ry_(ry) {}

    double between(double start, double end) const {
        // The speed repeats every half turn, so a few samples spread over a full turn could agree
        // by chance. With 8 parts, a full turn starts with pieces of 45°.
        constexpr int parts = 8;
        double total = 0;
        for (int i = 0; i < parts; ++i) {
            const double t0 = start + (end - start) * i / parts;
            const double t1 = start + (end - start) * (i + 1) / parts;
            total += refined(t0, t1, simpson(t0, t1), 15);
        }
        return total;
    }

  private:
    double speed(double t) const { return std::hypot(rx_ * std::sin(t), ry_ * std::cos(t)); }
    double simpson(double t0, double t1) const {
        return (speed(t0) + 4 * speed((t0 + t1) / 2) + speed(t1)) * (t1 - t0) / 6;
    }
    double refined(double t0, double t1, double whole, int depth) const {
        const double middle = (t0 + t1) / 2;
        const double left = simpson(t0, middle), right = simpson(middle, t1);
        const double halves = left + right;
        const double change = halves - whole;
        // Halving the step cuts the error of Simpson's rule to about 1/16, so `halves` is still
        // off by about `change` / 15, which is added. The comparison is negated so that NaN ends
        // the recursion at once.
        if (depth == 0 || !(std::abs(change) > std::max(halves, 1e-12) * 1e-11)) {
            return halves + change / 15;
        }
        return refined(t0, middle, left, depth - 1) + refined(middle, t1, right, depth - 1);
    }

    double rx_, ry_;
};

std::pair<double, double> ellipse_measures(const Ellipse& ellipse) {
    const double start = ellipse.a1 ? *ellipse.a1 : 0;
    const double sweep = ellipse.full() ? 2 * pi : sweep_between(*ellipse.a1, *ellipse.a2);
    // The area between the arc and its chord. For a full ellipse the sine vanishes: radii 2 and 1
    // give 2 · 2π / 2 = 2π.
    return {std::abs(ellipse.rx * ellipse.ry) * angle_minus_sine(sweep) / 2,
            EllipseLength(ellipse.rx, ellipse.ry).between(start, start + sweep)};
}

/// The assumed rounding error of an area, as a share of the largest possible error. The largest
/// error would occur only if rounding moved all points of the outline outwards.
constexpr double share_of_area = 1.0 / 16;

double outline_length(std::span<const P> points) {
    double total = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        total += distance(points[i], points[(i + 1) % points.size()]);
    }
    return total;
}

}  // namespace

double polygon_area_signed(std::span<const P> points) {
    double doubled = 0;
    for (std::size_t i = 2; i < points.size(); ++i) {
        // Measuring from the first point keeps the products small for outlines far from the
        // origin, which saves digits.
        doubled += cross(points[i - 1] - points[0], points[i] - points[0]);
    }
    return doubled / 2;
}

double pline_area(std::span<const P> vertices, std::span<const double> bulges) {
    double area = polygon_area_signed(vertices);
    for (std::size_t i = 0; i < std::min(vertices.size(), bulges.size()); ++i) {
        const PathSeg segment =
            path::bulge_segment(vertices[i], vertices[(i + 1) % vertices.size()], bulges[i]);
        // Both areas are still signed here: an arc that bulges outwards adds its segment, one that
        // bulges inwards takes it away.
        if (segment.arc) area += segment_area(segment.r, segment.sweep);
    }
    return std::abs(area);
}

double solid_area(const Solid& solid) {
    // The swap must not reach the stored points, hence the copy. Without it, the corners (0,0),
    // (1,0), (0,1), (1,1) would give two triangles that cancel to 0 instead of 1.
    std::vector<P> outline = solid.pts.copy();
    // The last two corners of a solid are stored in reverse order.
    if (outline.size() == 4) std::swap(outline[2], outline[3]);
    return without_rounding_error(std::abs(polygon_area_signed(outline)), area_tolerance(outline));
}

double area_tolerance(std::span<const P> outline) {
    return point_tolerance(outline) * outline_length(outline) * share_of_area;
}

std::optional<std::pair<double, double>> area_perimeter(const Geom& geom) {
    const auto measures = [](double area, double length, double tolerance) {
        return std::pair(without_rounding_error(area, tolerance * length * share_of_area),
                         without_rounding_error(length, tolerance));
    };
    if (const auto* g = std::get_if<Circle>(&geom))
        return measures(pi * g->r * g->r, 2 * pi * g->r, point_tolerance({g->c}, g->r));
    if (const auto* g = std::get_if<Arc>(&geom)) {
        const double sweep = sweep_between(g->a1, g->a2);
        return measures(segment_area(g->r, sweep), g->r * sweep, point_tolerance({g->c}, g->r));
    }
    if (const auto* g = std::get_if<Pline>(&geom)) {
        const auto course = path::from_geom(geom);
        if (!course) return {};
        const std::span<const double> bulges = g->bulges;
        // `pline_area` also joins the last vertex to the first. Surplus bulges are cut off, so
        // that this edge stays straight if the polyline has no segment there.
        const std::size_t used = std::min(bulges.size(), g->segment_count());
        return measures(pline_area(g->pts, bulges.first(used)), path::length(course->segs),
                        point_tolerance(g->pts));
    }
    if (const auto* g = std::get_if<Ellipse>(&geom)) {
        const auto [area, length] = ellipse_measures(*g);
        return measures(area, length, point_tolerance({g->c}, std::max(g->rx, g->ry)));
    }
    if (const auto* g = std::get_if<Donut>(&geom)) {
        // Squaring the radii first would lose digits when they are nearly equal.
        return measures(pi * (g->ro - g->ri) * (g->ro + g->ri), 2 * pi * (g->ri + g->ro),
                        point_tolerance({g->c}, g->ro));
    }
    if (const auto* g = std::get_if<Spline>(&geom)) {
        if (!is_closed(*g)) return {};
        const auto [area, length] = measures_of(*g);
        return measures(std::abs(area), length, point_tolerance(g->pts));
    }
    if (const auto* g = std::get_if<Wipeout>(&geom)) {
        return measures(std::abs(polygon_area_signed(g->pts)), outline_length(g->pts),
                        point_tolerance(g->pts));
    }
    return {};
}

bool point_in_polygon(std::span<const P> polygon, P point) {
    bool inside = false;
    for (std::size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++) {
        const P a = polygon[before], b = polygon[i];
        // Counts the edges to the right of the point; an odd number means inside. Using `<` for
        // both ends skips horizontal edges, so the divisor is not zero. Of a square's sides, the
        // left and bottom ones count as inside, the right and top ones do not.
        if ((point.y < a.y) != (point.y < b.y) &&
            point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x) {
            inside = !inside;
        }
    }
    return inside;
}

}  // namespace quv::geom
