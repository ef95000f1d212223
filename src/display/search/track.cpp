#include "display/search/track.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

/// The shortest way out of a box around the origin, but hardly any line runs in this direction.
P way_out(const BBox& box) {
    const double ways[]{box.max.x, box.max.y, -box.min.x, -box.min.y};
    const auto side = std::ranges::min_element(ways) - std::begin(ways);
    return at_angle(0.0123456789 + static_cast<double>(side) * pi / 2);
}

constexpr std::size_t most_stretches = 200'000;

/// How far it turns to the left in all.
double turned_left(std::span<const Stretch> stretches) {
    double total = 0;
    for (std::size_t i = 0; i < stretches.size(); ++i) {
        const P from = stretches[i].to.free, to = stretches[(i + 1) % stretches.size()].from.free;
        const double turn = std::atan2(cross(from, to), dot(from, to));
        total += (turn < -0.01 ? turn + 2 * pi : turn) - stretches[i].turned;
    }
    return total;
}

/// Rolls all the way around what a disc touches, unless that is too long.
Track roll_around(const RollingDisc& disc, Touch touch) {
    const double near = disc.radius() * 1e-3;
    std::vector<Stretch> stretches;
    Touch middle;
    for (std::size_t steps = 0; steps < most_stretches; ++steps) {
        const Stretch next = disc.roll(touch);
        if (stretches.empty()) {
            if (next.turned < 1e-3 && distance(next.from.at, next.to.at) <= 4 * near) continue;
            middle = next.middle();
        } else if (next.passes(middle, near)) {
            // It may have come along another one of several lines that lie there.
            stretches.push_back(next.parted_at(middle).first);
            stretches.front() = stretches.front().parted_at(middle).second;
            const bool encloses = turned_left(stretches) > 0;
            return {encloses ? Track::End::Closed : Track::End::Open, std::move(stretches),
                    disc.radius()};
        }
        stretches.push_back(next);
    }
    return {Track::End::TooLong, std::move(stretches), disc.radius()};
}

/// How far a disc's center comes by on a ray.
double farthest_on(P start, P ray, const Track& track) {
    double farthest = 0;
    for (const Stretch& stretch : track.stretches) {
        const P about = stretch.from.at - start;
        if (stretch.turned == 0) {
            const P from = about + stretch.from.free * track.radius;
            const P way = stretch.to.at - stretch.from.at;
            const double before = cross(ray, from), after = cross(ray, from + way);
            if ((before > 0) == (after > 0)) continue;
            farthest = std::max(farthest, dot(ray, from + way * (before / (before - after))));
            continue;
        }
        const double aside = cross(ray, about) / track.radius;
        if (std::abs(aside) >= 1) continue;
        for (const double along : {-1.0, 1.0}) {
            const P free = ray * (along * std::sqrt(1 - aside * aside)) - left_of(ray) * aside;
            if (stretch.passes({{}, stretch.from.at, free}, 0))
                farthest = std::max(farthest, dot(ray, about + free * track.radius));
        }
    }
    return farthest;
}

/// Whether no line runs between the origin and a place; one may run through the origin.
bool is_in_sight(P place, std::span<const Segment> lines) {
    return std::ranges::none_of(lines, [&](const Segment& line) {
        const P way = line.b - line.a;
        const double turn = cross(place, way);
        const double share = cross(line.a, way) / turn, along = cross(line.a, place) / turn;
        return share > 1e-6 && share < 1 && along >= 0 && along <= 1;
    });
}

/// The place nearest to the origin where a disc has room, and how large it may be.
std::pair<P, double> room_at_origin(NearbyLines& lines, double radius) {
    constexpr int directions = 16;
    Patch near;
    lines.move(near, {}, 10 * radius);
    for (double size = radius; size > radius * 1e-6; size /= 2) {
        const RollingDisc disc(lines, size);
        if (disc.fits({})) return {{}, size};
        for (const double away : {1, 2, 4, 8}) {
            for (int i = 0; i < directions; ++i) {
                const P center = at_angle(0.1 + i * 2 * pi / directions) * (away * size);
                if (is_in_sight(center, near.lines) && disc.fits(center)) return {center, size};
            }
        }
    }
    return {{}, 0};
}

}  // namespace

namespace {

Track track_from(P center, const RollingDisc& disc, const BBox& all) {
    const P ray = way_out(all);
    const double end = distance(all.min, all.max);
    for (double gone = 0;;) {
        const P start = center + ray * gone;
        const auto touch = disc.slide(start, ray, end - gone);
        if (!touch) return {Track::End::Open, {}};
        Track track = roll_around(disc, *touch);
        track.start = midpoint(start, touch->at + touch->free * disc.radius());
        if (track.end != Track::End::Open) return track;
        // An island, behind which it goes on.
        gone = std::max(farthest_on(center, ray, track), gone + disc.radius() * 1e-3);
    }
}

}  // namespace

Track track_around_origin(NearbyLines& lines, double radius) {
    const auto [center, room] = room_at_origin(lines, radius);
    if (room == 0) return {Track::End::Open, {}};
    return track_from(center, RollingDisc(lines, room), lines.extents());
}

Track track_again(const Track& track, NearbyLines& lines) {
    const RollingDisc disc(lines, track.radius);
    if (!disc.fits(track.start)) return track_around_origin(lines, track.radius);
    return track_from(track.start, disc, lines.extents());
}

namespace {

std::pair<P, P> nearest_places(const Segment& one, const Segment& other) {
    const P way = one.b - one.a, other_way = other.b - other.a, between = other.a - one.a;
    const double turn = cross(way, other_way);
    if (turn != 0) {
        const double t = cross(between, other_way) / turn, u = cross(between, way) / turn;
        if (t >= 0 && t <= 1 && u >= 0 && u <= 1) return {one.a + way * t, one.a + way * t};
    }
    std::pair<P, P> best;
    double least = std::numeric_limits<double>::infinity();
    const auto add = [&](P a, P b) {
        if (distance(a, b) < least) best = {a, b}, least = distance(a, b);
    };
    for (const P end : {one.b, one.a})
        add(end, geom::nearest_on_segment(end, other.a, other.b));
    for (const P end : {other.a, other.b})
        add(geom::nearest_on_segment(end, one.a, one.b), end);
    return best;
}

/// Where a line leads on to the next one.
void add_corner(const Stretch& stretch, const Touch& next, Loop& loop) {
    const auto [from, to] = nearest_places({stretch.to.at, stretch.to.along.b},
                                           {next.along.a, next.at});
    if (loop.empty() || loop.back() != from) loop.push_back(from);
    if (to != from) loop.push_back(to);
}

class Outliner {
  public:
    Outliner(const Track& track, NearbyLines& lines, double finest)
        : track_(track), wide_(lines, track.radius), fine_(lines, std::min(finest, track.radius)) {
        std::vector<BBox> places;
        for (const Stretch& stretch : track.stretches)
            places.push_back({stretch.from.at, stretch.from.at});
        starts_ = index_over(places);
    }

    Loop outline() {
        const std::size_t count = track_.stretches.size();
        for (std::size_t i = 0; i < count; ++i) ways_.push_back(way_from(i));
        close_what_meets();
        // Besides the area, that gives the islands that seemed to hang on its edge.
        Loop largest;
        double most = 0;
        std::vector<bool> walked(count);
        for (std::size_t first = 0; first < count; ++first) {
            Loop loop;
            for (std::size_t i = first; !walked[i]; i = ways_[i].next) {
                walked[i] = true;
                loop.insert(loop.end(), ways_[i].corners.begin(), ways_[i].corners.end());
            }
            const double area = loop.size() < 3 ? 0 : geom::polygon_area_signed(loop);
            if (area > most) largest = std::move(loop), most = area;
        }
        return largest;
    }

  private:
    /// From the end of one stretch to the start of another.
    struct Way {
        std::size_t next;
        Loop corners;
    };
    std::size_t after(std::size_t i) const { return (i + 1) % track_.stretches.size(); }
    Way closed_way(std::size_t i) const {
        Way way{after(i), {}};
        add_corner(track_.stretches[i], track_.stretches[way.next].from, way.corners);
        return way;
    }

    Way way_from(std::size_t i) const {
        const Stretch& stretch = track_.stretches[i];
        const Touch& next = track_.stretches[after(i)].from;
        const bool goes_on = next.along.a == stretch.to.at;
        if (goes_on || distance(stretch.to.at, next.at) <= 2 * fine_.radius())
            return closed_way(i);
        constexpr int most = 1000;
        Way way;
        Touch touch = stretch.to;
        for (int steps = 0; steps < most; ++steps) {
            Stretch part = fine_.roll(touch);
            const auto start = first_start(part);
            if (start) part.to = track_.stretches[*start].from;
            if (wide_.fits_beside(part)) break;
            if (start) {
                way.next = *start;
                return way;
            }
            add_corner(part, touch, way.corners);
        }
        return closed_way(i);
    }

    /// Of the stretches of the track that begin on a part of the finer way.
    std::optional<std::size_t> first_start(const Stretch& part) const {
        const double near = fine_.radius() * 1e-2;
        std::optional<std::size_t> first;
        double least = std::numeric_limits<double>::infinity();
        starts_.query(BBox::around(part.from.at, part.to.at).grown(near), [&](std::uint32_t i) {
            const Touch& start = track_.stretches[i].from;
            const double away = distance(part.from.at, start.at) +
                                (part.turned > 0 ? full_turn_remainder(direction(part.from.free) -
                                                                       direction(start.free))
                                                 : 0);
            if (away < least && part.passes(start, near)) first = i, least = away;
            return true;
        });
        return first;
    }

    /// Two ways that lead to one place can't both be open.
    void close_what_meets() {
        for (bool changed = true; changed;) {
            changed = false;
            std::vector<int> coming(ways_.size());
            for (const Way& way : ways_) ++coming[way.next];
            for (std::size_t i = 0; i < ways_.size(); ++i) {
                if (coming[ways_[i].next] < 2 || ways_[i].next == after(i)) continue;
                ways_[i] = closed_way(i);
                changed = true;
            }
        }
    }

    const Track& track_;
    const RollingDisc wide_, fine_;
    BoxIndex starts_;
    std::vector<Way> ways_;
};

}  // namespace

Loop outline_along(const Track& track, NearbyLines& lines, double finest_radius) {
    return Outliner(track, lines, finest_radius).outline();
}

}  // namespace quv::hatch
