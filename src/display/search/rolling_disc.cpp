#include "display/search/rolling_disc.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

P right_of(P a) { return {a.y, -a.x}; }
/// Returns the length of a vector. This is faster than `length`, which also copes with extremely
/// large and small numbers. Such numbers don't occur here.
double size_of(P way) { return std::sqrt(dot(way, way)); }
P unit(P way) { return way * (1 / size_of(way)); }

P turned_clockwise(P way, double angle) {
    const double sine = std::sin(angle), cosine = std::cos(angle);
    return {way.x * cosine + way.y * sine, way.y * cosine - way.x * sine};
}
double clockwise(P from, P to) {
    return full_turn_remainder(std::atan2(cross(to, from), dot(to, from)));
}
/// Returns a number from 0 to 4 that grows with the clockwise angle between two directions. This is
/// enough to compare angles, and is faster to calculate than the angle itself.
double turn_rank(P from, P to) {
    const double cosine = dot(from, to);
    return cross(to, from) >= 0 ? 1 - cosine : 3 + cosine;
}

/// A disc moves from `center` in a direction. Returns the part of its path on which its centre is
/// nearer to a line than `radius`: the distances from `center` at which this part begins and ends.
std::optional<std::pair<double, double>> part_near(P center, P direction, const Segment& line,
                                                   double radius) {
    double begin = std::numeric_limits<double>::infinity(), end = -begin;
    const auto add = [&](double from, double to) {
        begin = std::min(begin, from);
        end = std::max(end, to);
    };
    for (const P tip : {line.a, line.b}) {
        const P to_tip = tip - center;
        const double middle = dot(to_tip, direction), beside = cross(direction, to_tip);
        const double half = radius * radius - beside * beside;
        if (half > 0) add(middle - std::sqrt(half), middle + std::sqrt(half));
    }
    const P way = line.b - line.a;
    const double size = size_of(way), away = cross(way, center - line.a) / size;
    const double change = cross(way, direction) / size;
    const double along = dot(way, center - line.a) / size, pace = dot(way, direction) / size;
    double from = -std::numeric_limits<double>::infinity(), to = -from;
    const auto within = [&](double at, double speed, double low, double high) {
        if (speed == 0) {
            if (at <= low || at >= high) to = -std::numeric_limits<double>::infinity();
            return;
        }
        const auto [first, last] = std::minmax({(low - at) / speed, (high - at) / speed});
        from = std::max(from, first);
        to = std::min(to, last);
    };
    within(away, change, -radius, radius);
    within(along, pace, 0, size);
    if (from < to) add(from, to);
    if (!(begin < end)) return {};
    return std::pair(begin, end);
}

/// The turn of a disc about a fixed point, such as the end of a line, until the disc touches
/// another line. `rank` isn't the angle of the turn, but grows with it (`turn_rank`).
struct Turn {
    double rank = std::numeric_limits<double>::infinity();
    /// Direction from the fixed point, about which the disc turns, to the centre of the disc at the
    /// end of the turn.
    P to_center;
};
/// Returns how far a disc can turn clockwise about the fixed point `about` until it touches a line.
/// At the beginning, the centre of the disc lies at the distance `away` in the direction
/// `to_center`. The disc touches the line if its centre is `radius` away from the line.
Turn turn_to(P about, double away, P to_center, const Segment& line, double radius) {
    const P nearest = geom::nearest_on_segment(about + to_center * away, line.a, line.b);
    const P to_line = nearest - about - to_center * away;
    constexpr double rounding = 1e-9;
    if (size_of(to_line) < radius * (1 + rounding) &&
        dot(to_line, right_of(to_center)) > radius * rounding)
        return {0, to_center};
    Turn first;
    // Stores a direction in `first` if the disc reaches it earlier than the stored one. `share` is
    // the cosine of the angle between the direction and `axis`. `side` is 1 if the direction lies
    // to the left of `axis`, and -1 if it lies to the right.
    const auto add = [&](P axis, double share, double side) {
        const P there = axis * share + left_of(axis) * (side * std::sqrt(1 - share * share));
        const double rank = turn_rank(to_center, there);
        if (rank < first.rank) first = {rank, there};
    };
    for (const P tip : {line.a, line.b}) {
        const P way = tip - about;
        const double size = size_of(way);
        if (size >= away + radius || size == 0) continue;
        const double share = (away * away + size * size - radius * radius) / (2 * away * size);
        if (share < 1) add(way * (1 / size), share, 1);
    }
    const P way = line.b - line.a, along = unit(way), aside = left_of(along);
    const double beside = dot(about - line.a, aside);
    for (const double side : {-1.0, 1.0}) {
        const double share = (-side * radius - beside) / away;
        if (std::abs(share) >= 1) continue;
        const P there = aside * share + left_of(aside) * (side * std::sqrt(1 - share * share));
        const double place = dot(about + there * away - line.a, along);
        if (place >= 0 && place <= dot(way, along)) add(aside, share, side);
    }
    return first;
}

}  // namespace

Touch Movement::middle() const {
    return {from.along, midpoint(from.at, to.at), turned_clockwise(from.to_center, turned / 2)};
}

std::pair<Movement, Movement> Movement::parted_at(const Touch& touch) const {
    Touch there = from;  // the disc touches the same line during the whole movement
    there.at = touch.at;
    there.to_center = touch.to_center;
    const double before = turned > 0 ? clockwise(from.to_center, touch.to_center) : 0;
    return {{from, there, before}, {there, to, turned > 0 ? turned - before : 0}};
}

bool Movement::passes(const Touch& touch, double tolerance) const {
    constexpr double same_way = 1e-5;
    if (geom::distance_to_segment(touch.at, from.at, to.at) > tolerance) return false;
    if (turned == 0) return distance(from.to_center, touch.to_center) < same_way;
    const double turn = clockwise(from.to_center, touch.to_center);
    return turn <= turned + same_way || turn >= 2 * pi - same_way;
}

RollingDisc::RollingDisc(Lines& lines, double radius)
    : lines_(lines), radius_(radius), collision_radius_(radius * (1 - 1e-6)) {}

bool RollingDisc::fits(P center) const {
    return std::ranges::none_of(around(center, radius_).lines, [&](const Segment& line) {
        return geom::distance_to_segment(center, line.a, line.b) < collision_radius_;
    });
}

std::optional<RollingDisc::Stop> RollingDisc::first_stop(P center, P direction,
                                                         double length) const {
    for (double gone = 0; gone < length;) {
        const P start = center + direction * gone;
        const Patch& patch = around(start, 2 * radius_);
        // `next` is how far the disc can move within the square in which lines have been read
        // (`Patch`). Farther on, the disc may touch lines that haven't been read yet.
        double next = length;
        const auto stay = [&](double at, double pace, double low, double high) {
            if (pace != 0) next = std::min(next, gone + ((pace > 0 ? high : low) - at) / pace);
        };
        const BBox room = patch.box.grown(-radius_);
        stay(start.x, direction.x, room.min.x, room.max.x);
        stay(start.y, direction.y, room.min.y, room.max.y);
        const BBox way = BBox::around(start, center + direction * next).grown(radius_);
        std::optional<Stop> first;
        std::size_t looked_at = 0;
        for (const Segment& line : patch.lines) {
            if (!BBox::around(line.a, line.b).meets(way)) continue;
            ++looked_at;
            const auto part = part_near(start, direction, line, collision_radius_);
            if (!part || part->second <= 0 || part->first > next - gone) continue;
            if (part->first < 0) {
                const P nearest = geom::nearest_on_segment(start, line.a, line.b);
                if (dot(nearest - start, direction) <= 1e-9 * radius_) continue;
            }
            next = gone + std::max(part->first, 0.0);
            first = Stop{next, line};
        }
        lines_.count(looked_at);
        if (first) return first;
        if (!(next > gone)) break;  // the next step is too small to change the distance `gone`
        gone = next;
    }
    return {};
}

Touch RollingDisc::touching(P center, const Segment& line) const {
    const P way = line.b - line.a;
    const double share = dot(center - line.a, way) / dot(way, way);
    if (share <= 0 || share >= 1) {
        const P tip = share <= 0 ? line.a : line.b;
        return {{tip, tip}, tip, unit(center - tip)};
    }
    const bool at_left = cross(way, center - line.a) > 0;
    const Segment along = at_left ? line : Segment{line.b, line.a};
    return {along, line.a + way * share, left_of(unit(along.b - along.a))};
}

std::optional<Touch> RollingDisc::slide(P center, P direction, double length) const {
    const auto stop = first_stop(center, direction, length);
    if (!stop) return {};
    return touching(center + direction * stop->way, stop->line);
}

Movement RollingDisc::roll(Touch& touch) const {
    if (touch.along.a == touch.along.b) return turn(touch);
    Movement movement{touch, touch};
    const P end = touch.along.b, center = touch.at + touch.to_center * radius_;
    const P direction = right_of(touch.to_center);
    const auto stop = first_stop(center, direction, std::max(dot(end - touch.at, direction), 0.0));
    movement.to.at = stop ? touch.at + direction * stop->way : end;
    touch = stop ? touching(center + direction * stop->way, stop->line)
                 : Touch{{end, end}, end, touch.to_center};
    return movement;
}

Movement RollingDisc::turn(Touch& touch) const {
    Movement movement{touch, touch, 2 * pi};
    const BBox near = BBox{touch.at, touch.at}.grown(2 * radius_);
    Turn least;
    const Segment* first = nullptr;
    std::size_t looked_at = 0;
    for (const Segment& line : around(touch.at, 2 * radius_).lines) {
        if (!BBox::around(line.a, line.b).meets(near)) continue;
        ++looked_at;
        const Turn turn = turn_to(touch.at, radius_, touch.to_center, line, collision_radius_);
        if (turn.rank >= least.rank) continue;
        least = turn;
        first = &line;
    }
    lines_.count(looked_at);
    if (!first) return movement;
    movement.turned = clockwise(touch.to_center, least.to_center);
    movement.to.to_center = least.to_center;
    touch = touching(touch.at + least.to_center * radius_, *first);
    return movement;
}

std::optional<P> RollingDisc::place_beside(const Movement& movement) const {
    if (movement.turned > 0) return {};
    const P start = movement.from.at + movement.from.to_center * radius_;
    const P direction = right_of(movement.from.to_center);
    const double length = distance(movement.from.at, movement.to.at), least = radius_ / 100;
    double gone = 0;
    while (gone + least < length) {
        const P place = start + direction * gone;
        const Patch& patch = around(place, 2 * radius_);
        // Finds the lines that leave no room for the disc at this place. `next` is how far the disc
        // has to move along its path to get clear of all of them.
        double next = gone;
        const BBox way = BBox::around(place, place + direction * (length - gone)).grown(radius_);
        for (const Segment& line : patch.lines) {
            if (!BBox::around(line.a, line.b).meets(way)) continue;
            const auto part = part_near(place, direction, line, collision_radius_);
            if (part && part->first < least) next = std::max(next, gone + part->second);
        }
        if (next <= gone + least) return place + direction * (least / 2);
        gone = next;
    }
    return {};
}

}  // namespace quv::hatch
