#include "commands/modify/shape_records.h"

#include <algorithm>
#include <compare>
#include <tuple>

#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Converts coordinates to whole numbers of steps of a grid, so that almost equal objects get equal
/// records.
class Grid {
  public:
    /// Makes a grid for an object with this bounding box. For very large coordinates, the grid is
    /// wider than `spacing`, because their rounding errors exceed this spacing.
    Grid(double spacing, const BBox& box) : spacing_(spacing) {
        const double least = 8 * geom::point_tolerance({box.min, box.max});
        while (spacing_ < least && std::isfinite(least)) spacing_ *= 10;
    }

    double rounded(double value) const {
        const double steps = value / spacing_;
        // 2.5 and 2.4999999 may be the same value with a rounding error, but would be rounded to 3
        // and 2. The added 0.01 makes both of them 3.
        return std::isfinite(steps) ? std::round(steps + std::copysign(0.01, steps)) : value;
    }
    P rounded(P p) const { return {rounded(p.x), rounded(p.y)}; }
    /// Returns the length of an arc of radius r from the angle 0 to `angle`, divided by `spacing_`
    /// and rounded to a whole number.
    double rounded_way(double angle, double r) const {
        const double way = full_turn_remainder(angle) * r;
        return rounded(2 * pi * r - way) == 0 ? 0 : rounded(way);
    }

  private:
    double spacing_;
};

void add(Record& record, P p) {
    record.add(p.x);
    record.add(p.y);
}

/// A vertex of a polyline. `height` belongs to the segment from this vertex to the next one: the
/// height of an arc, or 0 for a straight line.
struct Vertex {
    P p;
    double height;

    friend std::partial_ordering operator<=>(const Vertex& a, const Vertex& b) {
        return std::tie(a.p.x, a.p.y, a.height) <=> std::tie(b.p.x, b.p.y, b.height);
    }
    friend bool operator==(const Vertex&, const Vertex&) = default;
};

/// Returns the index at which a closed list must begin so that it comes first in dictionary order.
/// For 3, 1, 2 this is the index 1, which gives 1, 2, 3.
std::size_t least_start(const std::vector<Vertex>& ring) {
    const std::size_t n = ring.size();
    std::size_t best = 0, other = 1, alike = 0;
    while (std::max(best, other) < n && alike < n) {
        const Vertex &a = ring[(best + alike) % n], &b = ring[(other + alike) % n];
        if (a == b) {
            ++alike;
            continue;
        }
        // Compares two lists of the same vertices, which begin at the indices `best` and `other`.
        // After `alike` equal vertices, they differ. The list with the greater vertex is not the
        // first one in dictionary order, nor is any list that begins at one of its equal vertices.
        // So all these indices are skipped.
        std::size_t& worse = b < a ? best : other;
        worse += alike + 1;
        if (best == other) ++worse;
        alike = 0;
    }
    return std::min(best, other);
}

/// Returns the vertices of a polyline in a normalised form: polylines with the same shape give the
/// same list. The list doesn't depend on the direction of the polyline, on the vertex where a
/// closed polyline begins, or on repeated vertices.
std::vector<Vertex> vertices(const Pline& pline, double spacing) {
    BBox box;
    for (const P p : pline.pts) box.add(p);
    const Grid grid(spacing, box);
    const std::size_t count = pline.pts.size();
    std::vector<Vertex> forwards;
    forwards.reserve(count);
    for (std::size_t i = 0; i < count; ++i) {
        const P here = pline.pts[i], next = pline.pts[(i + 1) % count];
        const bool is_last = i + 1 == count, has_side = pline.closed || !is_last;
        const double height = has_side ? pline.bulge(i) * distance(here, next) / 2 : 0;
        const Vertex vertex{grid.rounded(here), grid.rounded(height)};
        const bool is_doubled = has_side && vertex == Vertex{grid.rounded(next), 0};
        // Leaves out repeated vertices, but keeps one vertex if all are equal. With an empty list,
        // two polylines of this kind would count as equal even at different places.
        if (!is_doubled || (is_last && forwards.empty())) forwards.push_back(vertex);
    }
    const std::size_t n = forwards.size();
    std::vector<Vertex> backwards(n);
    for (std::size_t i = 0; i < n; ++i) {
        backwards[i] = {forwards[n - 1 - i].p, -forwards[(2 * n - 2 - i) % n].height};
    }
    if (pline.closed) {
        for (std::vector<Vertex>* ring : {&forwards, &backwards}) {
            std::ranges::rotate(*ring, ring->begin() + least_start(*ring));
        }
    }
    return std::min(forwards, backwards);
}

}  // namespace

bool add_shape(Record& record, const Entity& entity, double spacing) {
    record.add(static_cast<double>(entity.geom.index()));
    const auto grid_at = [&](P place) { return Grid(spacing, BBox::around(place, place)); };
    if (const auto* line = entity.as<Line>()) {
        if (entity.is_construction_line()) return false;
        const Grid grid(spacing, BBox::around(line->a, line->b));
        P a = grid.rounded(line->a), b = grid.rounded(line->b);
        if (b.x < a.x || (b.x == a.x && b.y < a.y)) std::swap(a, b);
        add(record, a);
        add(record, b);
    } else if (const auto* circle = entity.as<Circle>()) {
        const Grid grid = grid_at(circle->c);
        add(record, grid.rounded(circle->c));
        record.add(grid.rounded(circle->r));
    } else if (const auto* arc = entity.as<Arc>()) {
        const Grid grid = grid_at(arc->c);
        add(record, grid.rounded(arc->c));
        record.add(grid.rounded(arc->r));
        const double start = grid.rounded_way(arc->a1, arc->r);
        const double end = grid.rounded_way(arc->a2, arc->r);
        record.add(start);
        record.add(end);
        // After rounding, a tiny arc and an almost full circle both end where they begin. This
        // number distinguishes them.
        record.add(start == end && sweep_between(arc->a1, arc->a2) > pi ? 1.0 : 0.0);
    } else if (const auto* pline = entity.as<Pline>()) {
        for (const Vertex& vertex : vertices(*pline, spacing)) {
            add(record, vertex.p);
            record.add(vertex.height);
        }
        record.add(pline->closed ? 1.0 : 0.0);
    } else if (entity.as<Text>()) {
        record.add(record_text(entity.geom));
    } else if (const auto* point = entity.as<Point>()) {
        add(record, grid_at(point->p).rounded(point->p));
    } else if (const auto* insert = entity.as<Insert>()) {
        add(record, grid_at(insert->p).rounded(insert->p));
        Insert elsewhere = *insert;
        elsewhere.p = {};
        record.add(record_text(elsewhere));
    } else {
        return false;
    }
    return true;
}

}  // namespace quv::commands
