#include "display/search/track_outline.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// Finds the outline of an area in which a disc has rolled around.
//
// The problem: the disc doesn't reach into narrow corners, nor between a wall and an island that
// stands close to it.
//
// The solution: wherever the disc touches two lines at once, a much smaller disc rolls on into the
// gap between these lines. It stops when it is back on the path of the large disc. The lines that
// the small disc has touched also belong to the outline.
//
// An example: two walls meet at an angle of 30 degrees. A disc with the radius 1 already touches
// both walls when its centre is 3.9 away from their corner. The centre of a disc with the radius
// 0.01 comes as near as 0.04.
namespace quv::hatch {
namespace {

/// Returns the point on the line `one` and the point on the line `other` that are nearest to each
/// other. If the lines cross, both points are the crossing.
std::pair<P, P> nearest_places(const Segment& one, const Segment& other) {
    if (one.b == other.a) return {one.b, one.b};
    const P way = one.b - one.a, other_way = other.b - other.a, between = other.a - one.a;
    const double turn = cross(way, other_way);
    if (turn != 0) {
        const double share = cross(between, other_way) / turn,
                     on_other = cross(between, way) / turn;
        const P crossing = one.a + way * share;
        if (share >= 0 && share <= 1 && on_other >= 0 && on_other <= 1) return {crossing, crossing};
    }
    const auto on_one = [&](P p) { return geom::nearest_on_segment(p, one.a, one.b); };
    const auto across = [&](P p) { return geom::nearest_on_segment(p, other.a, other.b); };
    const std::pair<P, P> places[]{{one.b, across(one.b)},
                                   {one.a, across(one.a)},
                                   {on_one(other.a), other.a},
                                   {on_one(other.b), other.b}};
    return *std::ranges::min_element(
        places, {}, [](const auto& pair) { return distance(pair.first, pair.second); });
}

/// Adds the corner between two successive lines of an outline. A disc has rolled along both lines:
/// `from` is its movement along the first line, and `to` is its contact with the second one. If the
/// lines don't quite meet, adds the nearest point of each line.
void add_corner(const Movement& from, const Touch& to, Loop& corners) {
    const auto [end, start] = nearest_places({from.to.at, from.to.along.b}, {to.along.a, to.at});
    corners.push_back(end);
    if (start != end) corners.push_back(start);
}

class Outliner {
  public:
    Outliner(const Track& track, Lines& lines, double gap)
        : track_(track), disc_(lines, track.radius), small_disc_(lines, gap / 2) {
        std::vector<BBox> places;
        for (const Movement& movement : track.movements)
            places.push_back({movement.from.at, movement.from.at});
        starts_ = index_over(places);
    }

    Loop outline() {
        for (std::size_t i = 0; i < track_.movements.size(); ++i)
            gap_paths_.push_back(way_after(i));
        close_ways_that_meet();
        // The pieces in `gap_paths_` form one or several loops. The largest loop is the outline of
        // the area. The others run around islands.
        Loop outline;
        double size = 0;
        std::vector<bool> walked(gap_paths_.size());
        for (std::size_t first = 0; first < gap_paths_.size(); ++first) {
            Loop loop;
            for (std::size_t i = first; !walked[i]; i = gap_paths_[i].next) {
                walked[i] = true;
                loop.insert(loop.end(), gap_paths_[i].corners.begin(), gap_paths_[i].corners.end());
            }
            const double area = geom::polygon_area_signed(loop);
            if (area <= size) continue;
            outline = std::move(loop);
            size = area;
        }
        return outline;
    }

  private:
    /// A disc that rolls around an area can't reach into its corners. This is the piece of the
    /// outline that the disc misses in one corner. After this piece, the outline goes on with the
    /// movement `next` of the disc.
    struct GapPath {
        std::size_t next = 0;
        Loop corners;
    };
    std::size_t following(std::size_t i) const { return (i + 1) % track_.movements.size(); }
    /// Returns the corner between two lines: the line along which the disc has rolled in its
    /// movement `i`, and the line of its next movement.
    GapPath shortcut(std::size_t i) const {
        GapPath way{following(i), {}};
        add_corner(track_.movements[i], track_.movements[way.next].from, way.corners);
        return way;
    }
    GapPath way_after(std::size_t i) {
        const Movement& movement = track_.movements[i];
        const Touch& next = track_.movements[following(i)].from;
        const bool same_place = next.along.a == movement.to.at ||
                                distance(movement.to.at, next.at) <= 2 * small_disc_.radius();
        if (same_place) return shortcut(i);
        GapPath way;
        std::vector<Movement> parts;
        std::size_t looked_at = 0;
        BBox reach;
        for (Touch touch = movement.to; !disc_.exhausted();) {
            Movement part = small_disc_.roll(touch);
            const auto start =
                first_start_on(part, parts.empty() ? std::optional(i) : std::nullopt);
            if (start) part.to = track_.movements[*start].from;
            parts.push_back(part);
            reach.add(BBox::around(part.from.at, part.to.at));
            // `small_disc_` rolls into corners that are too narrow for `disc_`. If `disc_` has room
            // beside the path of `small_disc_`, this path has left the area through a gap, and
            // isn't used.
            const bool may_be_other = std::max(reach.width(), reach.height()) > disc_.radius();
            for (; may_be_other && looked_at < parts.size(); ++looked_at) {
                if (disc_.place_beside(parts[looked_at])) return shortcut(i);
            }
            if (start) {
                way.next = *start;
                return way;
            }
            add_corner(part, touch, way.corners);
        }
        return shortcut(i);
    }

    /// Returns the index of the first movement in `track_` whose beginning lies on the movement
    /// `part`. Returns nothing if there is none. Ignores the movement with the index `left`.
    std::optional<std::size_t> first_start_on(const Movement& part,
                                              std::optional<std::size_t> left) const {
        const double near = small_disc_.radius() * 1e-2;
        std::optional<std::size_t> first;
        double least = std::numeric_limits<double>::infinity();
        starts_.query(BBox::around(part.from.at, part.to.at).grown(near), [&](std::uint32_t i) {
            const Touch& start = track_.movements[i].from;
            if (i == left || !part.passes(start, near)) return true;
            const double way = part.turned > 0 ? part.parted_at(start).first.turned
                                               : distance(part.from.at, start.at);
            if (way < least) first = i;
            least = std::min(least, way);
            return true;
        });
        return first;
    }

    /// Makes sure that no two pieces of the outline (`gap_paths_`) end at the same place, because
    /// then they would form no closed loops. Replaces such pieces by simple corners.
    void close_ways_that_meet() {
        for (bool changed = true; changed;) {
            changed = false;
            std::vector<int> coming(gap_paths_.size());
            for (const GapPath& way : gap_paths_) ++coming[way.next];
            for (std::size_t i = 0; i < gap_paths_.size(); ++i) {
                if (gap_paths_[i].next == following(i) || coming[gap_paths_[i].next] == 1) continue;
                gap_paths_[i] = shortcut(i);
                changed = true;
            }
        }
    }

    const Track& track_;
    const RollingDisc disc_, small_disc_;
    BoxIndex starts_;
    /// For each movement in `track_`, the piece of the outline that follows this movement.
    std::vector<GapPath> gap_paths_;
};

/// Removes dead ends from a loop. These are lines along which the loop runs to an end and back.
Loop without_dead_ends(Loop loop, double tolerance) {
    if (loop.empty()) return loop;
    // A dead end is a line along which the loop runs to an end and back. All dead ends lie inside
    // the area, so the leftmost corner of the loop is never the tip of one. The loop begins at this
    // corner.
    const auto first = std::ranges::min_element(loop, {}, [](P p) { return std::pair(p.x, p.y); });
    std::rotate(loop.begin(), first, loop.end());
    loop.push_back(loop.front());
    Loop kept;
    for (const P next : loop) {
        while (kept.size() > 1) {
            const P tip = kept.back(), before = kept[kept.size() - 2];
            const bool ends_there = geom::distance_to_segment(next, before, tip) <= tolerance;
            if (!ends_there && geom::distance_to_segment(before, tip, next) > tolerance) break;
            kept.pop_back();
            if (ends_there) break;
        }
        if (kept.empty() || distance(kept.back(), next) > tolerance) kept.push_back(next);
    }
    if (kept.size() > 1) kept.pop_back();
    return kept;
}

}  // namespace

Loop area_within(const Track& track, Lines& lines, double gap, double error) {
    const double tolerance = std::min(gap / 4, error);
    Loop outline = Outliner(track, lines, gap).outline();
    return straightened(without_dead_ends(std::move(outline), tolerance), tolerance);
}

Loop corners_of(const Track& track) {
    Loop corners;
    for (std::size_t i = 0; i < track.movements.size(); ++i)
        add_corner(track.movements[i], track.movements[(i + 1) % track.movements.size()].from,
                   corners);
    const double tolerance = track.radius / 2;
    return straightened(without_dead_ends(std::move(corners), tolerance), tolerance);
}

}  // namespace quv::hatch
