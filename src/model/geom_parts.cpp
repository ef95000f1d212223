/*
 * Visits or checks the parts of a geometry, and picks its key points. `visit_points` and
 * `all_finite` leave the choice of parts to `walk_parts` and differ only in the visitor they pass
 * to it. `entity_key_points` instead tests for each kind itself.
 */
#include "model/geom_parts.h"

#include "model/geometry/geom.h"

namespace quv::geom {
namespace {

/// Limits how many vertices of a polyline are key points, since each key point shows as a grip.
constexpr std::size_t key_vertices_limit = 200;

struct PointVisitor {
    const std::function<void(P&)>& visit;

    void place(P& p) const { visit(p); }
    void places(Points& list) const {
        // The list is shared between copies of the geometry, so `visit` gets the points of a
        // private copy.
        std::vector<P> points = list.copy();
        for (P& p : points) visit(p);
        // An unchanged list is not replaced, so it stays shared.
        if (!std::ranges::equal(points, list)) list = Points(points);
    }
    void size(double&) const {}
    void number(double&) const {}
    void numbers(Numbers&) const {}
};

// Once `good` is false it stays false, and later lists are no longer searched.
struct FiniteCheck {
    bool good = true;

    void place(P p) { good = good && finite(p); }
    void places(const Points& list) { good = good && std::ranges::all_of(list, finite); }
    void size(double value) { good = good && std::isfinite(value); }
    void number(double value) { size(value); }
    void numbers(const Numbers& list) {
        good = good && std::ranges::all_of(list, [](double x) { return std::isfinite(x); });
    }
};

}  // namespace

void visit_points(Geom& geom, const std::function<void(P&)>& visit) {
    walk_parts(geom, PointVisitor{visit});
}

bool all_finite(const Geom& geom) {
    FiniteCheck check;
    walk_parts(geom, check);
    return check.good;
}

std::vector<P> entity_key_points(const Geom& geom) {
    if (const auto* g = std::get_if<Line>(&geom)) return {g->a, midpoint(g->a, g->b), g->b};
    if (const auto* g = std::get_if<Circle>(&geom)) {
        return {g->c, g->c + P{g->r, 0}, g->c + P{0, g->r}, g->c - P{g->r, 0}, g->c - P{0, g->r}};
    }
    if (const auto* g = std::get_if<Arc>(&geom)) {
        // Averaging the two angles would fail for an arc across angle 0: from 3π/2 to π/2 the
        // average is π, opposite the true middle at 2π.
        const double middle = g->a1 + sweep_between(g->a1, g->a2) / 2;
        return {g->c, g->c + at_angle(g->a1) * g->r, g->c + at_angle(g->a2) * g->r,
                g->c + at_angle(middle) * g->r};
    }
    if (const auto* g = std::get_if<Pline>(&geom)) {
        // A polyline with 500 vertices gives its first 200; an empty one gives none.
        return {g->pts.begin(), g->pts.begin() + std::min(g->pts.size(), key_vertices_limit)};
    }
    if (const auto* g = std::get_if<Ellipse>(&geom)) return {g->c};
    if (const auto* g = std::get_if<Text>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Point>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Insert>(&geom)) return {g->p};
    if (const auto* g = std::get_if<Donut>(&geom)) return {g->c};
    if (const auto* box = std::get_if<Shared<Dim>>(&geom)) {
        std::vector<P> points;
        for (const P* p : dim_points(content(*box))) points.push_back(*p);
        return points;
    }
    // The remaining kinds, such as splines, hatches and tables, have no key points.
    return {};
}

}  // namespace quv::geom
