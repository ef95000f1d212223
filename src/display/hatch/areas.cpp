/*
 * Works out how the loops of a hatch lie inside one another and answers questions about area,
 * picking and filling from that. `nest` lists for each loop the larger loops around it; the length
 * of this list is the loop's depth, even for outer loops and odd for islands. `areas_of` pairs
 * outer loops with their islands, and `triangulate_fill` turns each pair into triangles. Point
 * tests by the even-odd rule need no nesting and go straight to the polygons.
 */
#include <algorithm>
#include <cmath>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/hatch/triangulate.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

/// A loop, and the loops that contain it.
struct Nested {
    // Index in the caller's loops. It can differ from the position in the list of `Nested`,
    // because `nest` skips some loops.
    std::size_t loop;
    double area;
    BBox box;
    /// The loops that contain this one, as indices in the list of all `Nested`.
    std::vector<std::size_t> around;
};

enum class Where { Inside, Outside, OnEdge };

// Edges are tested before the interior, so that a point within the tolerance of the outline is
// reported as `OnEdge` and not put on one side by rounding.
Where locate(const Loop& loop, P point, double tolerance) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
        const P a = loop[i], b = loop[(i + 1) % loop.size()];
        if (std::min(a.y, b.y) > point.y + tolerance || std::max(a.y, b.y) < point.y - tolerance) {
            continue;
        }
        if (geom::distance_to_segment(point, a, b) <= tolerance) return Where::OnEdge;
    }
    return geom::point_in_polygon(loop, point) ? Where::Inside : Where::Outside;
}

/// Whether the loop `inner` lies inside the larger loop `outer`. Tests a point of `inner` that does
/// not lie exactly on `outer`, since the two loops may touch.
bool lies_inside(const Loop& inner, const Nested& outer, std::span<const Loop> loops) {
    constexpr std::size_t tries = 8;
    const double tolerance = 1e-9 * (outer.box.width() + outer.box.height());
    // Samples the corners of long loops: 80 corners give a step of 10 and 8 points, while with
    // fewer than 16 corners each one is tried.
    const std::size_t step = std::max<std::size_t>(inner.size() / tries, 1);
    // Corners come first, then midpoints of edges. A diamond whose four corners touch the sides of
    // a square is decided only in the second pass, where the midpoints lie clearly inside.
    for (const bool midpoints : {false, true}) {
        for (std::size_t i = 0; i < inner.size(); i += step) {
            const P next = inner[(i + 1) % inner.size()];
            const P point = midpoints ? midpoint(inner[i], next) : inner[i];
            const Where where = locate(loops[outer.loop], point, tolerance);
            if (where != Where::OnEdge) return where == Where::Inside;
        }
    }
    // Every sampled point lies on the outline of `outer`, so nothing shows that the loop is
    // inside.
    return false;
}

/// Whether to keep a loop whose signed area is 0. A loop that crosses itself like a bow tie can
/// have this area, because its two halves cancel each other out.
enum class Balanced { LeaveOut, Keep };

/// Returns a `Nested` for each loop that bounds an area. Its list `around` names all larger loops
/// that contain this loop.
std::vector<Nested> nest(std::span<const Loop> loops, Balanced balanced = Balanced::LeaveOut) {
    std::vector<Nested> nested;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        const double area = std::abs(geom::polygon_area_signed(loops[i]));
        // An area that is infinite or not a number could not be ordered by size, which the nesting
        // relies on.
        if (loops[i].size() < 3 || !std::isfinite(area)) continue;
        if (area == 0 && balanced == Balanced::LeaveOut) continue;
        nested.push_back({i, area, box_of(loops[i]), {}});
    }
    const auto look_at = [&](Nested& inner, std::size_t k) {
        const Nested& outer = nested[k];
        // Strictly larger only: a loop never contains itself, and two equal loops don't contain
        // each other.
        if (outer.area <= inner.area || !outer.box.meets(inner.box)) return;
        if (lies_inside(loops[inner.loop], outer, loops)) inner.around.push_back(k);
    };
    constexpr std::size_t few = 32;  // largest number of loops that need no index
    if (nested.size() <= few) {
        for (Nested& inner : nested) {
            for (std::size_t k = 0; k < nested.size(); ++k) look_at(inner, k);
        }
        return nested;
    }
    std::vector<BBox> boxes;
    for (const Nested& each : nested) boxes.push_back(each.box);
    const BoxIndex index = index_over(boxes);
    // Runs for several loops at once. It writes only to `around` of its own entry and reads only
    // the other fields of the rest, so no lock is needed as long as `nested` keeps its size.
    const auto find_around = [&](std::size_t i) {
        index.query(nested[i].box, [&](std::uint32_t k) {
            look_at(nested[i], k);
            return true;
        });
        // The index may report hits in any order; sorting gives the same ascending lists as the
        // loop over all pairs above.
        std::ranges::sort(nested[i].around);
    };
    tasks::for_each_index(nested.size(), find_around, 256);
    return nested;
}

/// An outer loop and the islands directly inside it.
struct Area {
    std::size_t outer;
    std::vector<std::size_t> islands;
};
std::vector<Area> areas_of(std::span<const Nested> nested) {
    std::vector<Area> areas;
    std::vector<std::size_t> area_of(nested.size());
    for (std::size_t i = 0; i < nested.size(); ++i) {
        // Of three squares inside one another, with depths 0, 1 and 2, the first and third open an
        // area of their own, and the second becomes an island of the first.
        if (nested[i].around.size() % 2 != 0) continue;
        area_of[i] = areas.size();
        areas.push_back({nested[i].loop, {}});
    }
    for (const Nested& island : nested) {
        if (island.around.size() % 2 == 0) continue;
        for (const std::size_t k : island.around) {
            // Only the loop one level further out holds the island directly. Its depth is even, so
            // its entry in `area_of` has been filled above.
            if (nested[k].around.size() + 1 != island.around.size()) continue;
            areas[area_of[k]].islands.push_back(island.loop);
        }
    }
    return areas;
}

}  // namespace

BBox box_of(const Loop& loop) {
    BBox box;
    for (const P p : loop) box.add(p);
    return box;
}

Loop straightened(const Loop& loop, double tolerance) {
    if (loop.empty()) return {};
    // Starts at the corner with the smallest x, then y, so that the choice of kept corners does
    // not depend on where the list of the loop begins.
    const auto first = std::ranges::min_element(loop, {}, [](P p) { return std::pair(p.x, p.y); });
    Loop turned(first, loop.end());
    turned.insert(turned.end(), loop.begin(), first);
    // Repeats the first corner at the end so that the closing edge is examined too; the loop below
    // stops before it would output the copy.
    turned.push_back(turned.front());
    // Each longer run checks all its points again, so the limit of 64 edges keeps the work in
    // bounds on long straight stretches.
    constexpr std::size_t longest = 64;
    Loop corners;
    for (std::size_t i = 0; i + 1 < turned.size();) {
        corners.push_back(turned[i]);
        const auto straight = [&](std::size_t end) {
            return std::all_of(turned.begin() + i + 1, turned.begin() + end, [&](P p) {
                return geom::distance_to_segment(p, turned[i], turned[end]) <= tolerance;
            });
        };
        std::size_t next = i + 1;
        while (next + 1 < turned.size() && next - i < longest && straight(next + 1)) ++next;
        i = next;
    }
    return corners;
}

// Adds loops of even depth and subtracts those of odd depth: a square of 100 with a hole of 20 and
// a piece of 4 in the hole gives 100 - 20 + 4 = 84.
double net_area(std::span<const Loop> loops) {
    double total = 0, tolerance = 0;
    for (const Nested& loop : nest(loops)) {
        total += loop.around.size() % 2 == 0 ? loop.area : -loop.area;
    }
    for (const Loop& loop : loops) tolerance += geom::area_tolerance(loop);
    return geom::without_rounding_error(total, tolerance);
}

bool point_in_loops(std::span<const Loop> loops, P point) {
    bool inside = false;
    for (const Loop& loop : loops) inside ^= geom::point_in_polygon(loop, point);
    return inside;
}

// Picks the smallest loop around the point; of loops with equal area, the first one stays.
std::optional<std::size_t> loop_at_point(std::span<const Loop> loops, P point) {
    std::optional<std::size_t> best;
    double smallest = 0;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        if (!geom::point_in_polygon(loops[i], point)) continue;
        const double area = std::abs(geom::polygon_area_signed(loops[i]));
        if (best && area >= smallest) continue;
        best = i;
        smallest = area;
    }
    return best;
}

std::vector<std::size_t> area_at_point(std::span<const Loop> loops, P point) {
    const auto outer = loop_at_point(loops, point);
    if (!outer) return {};
    std::vector<std::size_t> found{*outer};
    const std::vector<Nested> nested = nest(loops);
    // `around` holds positions in `nested`, so the loop index has to be translated. If `nest` left
    // the loop out, `place` is the end, no list contains that position, and the result is the
    // outer loop alone.
    const auto place = std::ranges::find(nested, *outer, &Nested::loop);
    for (const Nested& inner : nested) {
        const bool inside =
            std::ranges::find(inner.around, place - nested.begin()) != inner.around.end();
        if (inside && inner.around.size() == place->around.size() + 1) found.push_back(inner.loop);
    }
    return found;
}

std::vector<Triangle> triangulate_fill(std::span<const Loop> loops) {
    std::vector<Triangle> triangles;
    // Keeps loops of area 0, since a balanced bow tie still has two halves to fill.
    for (const Area& area : areas_of(nest(loops, Balanced::Keep))) {
        std::vector<const Loop*> bounds{&loops[area.outer]};
        for (const std::size_t island : area.islands) bounds.push_back(&loops[island]);
        const std::vector<Triangle> filled = triangulate(bounds);
        triangles.insert(triangles.end(), filled.begin(), filled.end());
    }
    return triangles;
}

// Returns the centroid of the largest filled triangle, which lies in the filled area even if the
// middle of the hatch is a hole. Without triangles the result is a default `P`.
P place_inside(std::span<const Loop> loops) {
    P middle;
    double largest = 0;
    for (const Triangle& t : triangulate_fill(loops)) {
        // This is twice the area, which is enough for comparing.
        const double size = std::abs(cross(t.b - t.a, t.c - t.a));
        if (size <= largest) continue;
        largest = size;
        middle = (t.a + t.b + t.c) * (1.0 / 3);
    }
    return middle;
}

}  // namespace quv::hatch
