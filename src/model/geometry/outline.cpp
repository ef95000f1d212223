#include "model/geometry/outline.h"

#include <atomic>

#include "base/tasks.h"
#include "model/geometry/geom.h"
#include "model/geometry/segment_boxes.h"

namespace quv {
namespace path {
namespace {

P nearest_on(const PathSeg& segment, P point) {
    if (!segment.arc) return geom::nearest_on_segment(point, segment.a, segment.b);
    return segment.at(nearest_param({&segment, 1}, point));
}

/// Whether the distance between two segments is below `distance` anywhere.
bool are_nearer(const PathSeg& s, const PathSeg& t, double distance) {
    if (s.arc && !t.arc) return are_nearer(t, s, distance);
    const auto is_near = [&](P place, const PathSeg& other) {
        const P way = nearest_on(other, place) - place;
        return !(dot(way, way) >= distance * distance);
    };
    // The shortest connection between two segments can begin at an end of one of them.
    if (is_near(s.first(), t) || is_near(s.last(), t)) return true;
    if (is_near(t.first(), s) || is_near(t.last(), s)) return true;
    // The shortest connection between an arc and another segment can lie on a line through the
    // arc's centre.
    if (t.arc && is_near(nearest_on(s, t.c), t)) return true;
    if (s.arc && is_near(nearest_on(s, s.c * 2 - t.c), t)) return true;
    // The segments may still cross if all of their ends are farther than `distance` from the
    // crossing. Both segments are then longer than `distance`.
    return s.length() > distance && t.length() > distance && !segment_intersections(s, t).empty();
}

/// Whether two segments with a common end run along each other, so that the shorter one lies on the
/// longer one.
bool run_along(const PathSeg& s, const PathSeg& t) {
    const auto& [shorter, longer] = std::minmax(
        s, t, [](const PathSeg& a, const PathSeg& b) { return a.length() < b.length(); });
    const P middle = shorter.at(0.5);
    return geom::is_one_place(middle, nearest_on(longer, middle));
}

/// Whether two segments of a closed path meet anywhere except at a corner that they share.
bool meet_apart(const Path& path, std::size_t i, std::size_t j) {
    const std::size_t n = path.segs.size();
    const PathSeg &s = path.segs[i], &t = path.segs[j];
    const bool before = (i + 1) % n == j, after = (j + 1) % n == i;
    if (!before && !after) return are_nearer(s, t, geom::point_tolerance({s.first()}));
    if (run_along(s, t)) return true;
    // Where a path goes on smoothly from one segment to the next, rounding errors can make the two
    // segments cross near their common corner. Such crossings don't count.
    const double hair = std::min(s.length(), t.length()) / 1000;
    return std::ranges::any_of(segment_intersections(s, t), [&](const auto& shares) {
        const P place = s.at(shares.first);
        return !(before && distance(place, s.last()) <= hair) &&
               !(after && distance(place, s.first()) <= hair);
    });
}

/// Whether two segments clearly cross each other, rather than touch or run side by side.
bool cross_clearly(const PathSeg& s, const PathSeg& t) {
    const auto is_inside = [](double share) { return share > 0 && share < 1; };
    return std::ranges::any_of(segment_intersections(s, t), [&](const auto& shares) {
        const double sine = cross(heading(s, shares.first), heading(t, shares.second));
        return is_inside(shares.first) && is_inside(shares.second) && std::abs(sine) > 0.01;
    });
}

/// Whether `holds(i)` is true for any segment i of a path. Checks the segments on all cores,
/// because contour lines may have very many.
template <class Holds>
bool any_segment(const Path& path, const Holds& holds) {
    std::atomic<bool> found = false;
    constexpr std::size_t slice = 512;
    const auto look = [&](std::size_t i) {
        if (!found && holds(i)) found = true;
    };
    tasks::for_each_index(path.segs.size(), look, slice);
    return found;
}

/// Whether a path has at least two segments i and j for which `meet(i, j)` is true. Tries only
/// segments that are close enough to touch.
template <class Meet>
bool any_two(const Path& path, const Meet& meet) {
    const SegmentBoxes boxes(path);
    return any_segment(path, [&](std::size_t i) {
        const auto keeps_off = [&](std::size_t j) { return j <= i || !meet(i, j); };
        return !boxes.near(path.segs[i], 0, keeps_off);
    });
}

/// Whether a path crosses itself. Places where it only touches itself don't count.
bool crosses_itself(const Path& path) {
    return any_two(path, [&](std::size_t i, std::size_t j) {
        return cross_clearly(path.segs[i], path.segs[j]);
    });
}

/// Whether the distance between `path` and `other` is below `distance` anywhere. `boxes` must be
/// the boxes of `other`.
bool is_nearer(const Path& path, const Path& other, const SegmentBoxes& boxes, double distance) {
    return any_segment(path, [&](std::size_t i) {
        const auto keeps_off = [&](std::size_t j) {
            return !are_nearer(path.segs[i], other.segs[j], distance);
        };
        return !boxes.near(path.segs[i], distance, keeps_off);
    });
}

/// A part of a path, from one position to another.
struct Run {
    double from, to;
};

/// Divides `copy`, the offset copy of `path`, at the positions `cuts`. Returns the parts whose
/// distance from `path` is nowhere below `distance`. Successive parts are returned as one.
std::vector<Run> runs_with_room(const Path& copy, const std::vector<double>& cuts, const Path& path,
                                double distance) {
    const SegmentBoxes boxes(path);
    std::vector<Run> runs;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        if (is_nearer(sub_path(copy, cuts[i - 1], cuts[i]), path, boxes, distance)) continue;
        if (runs.empty() || runs.back().to != cuts[i - 1]) runs.push_back({cuts[i - 1], cuts[i]});
        runs.back().to = cuts[i];
    }
    // On a closed path, the last part may continue in the first one. Both are then one part, which
    // leads through the start of the path.
    if (copy.closed && runs.size() > 1 && runs.front().from == cuts.front() &&
        runs.back().to == cuts.back()) {
        runs.front().from = runs.back().from;
        runs.pop_back();
    }
    return runs;
}

/// Joins the parts `runs` of an offset copy to one path, if each part begins where the previous one
/// ends. Ignores separate parts that are shorter than `distance`. They can be left over where the
/// original path has a small dent. Returns nothing if longer parts are separate.
std::optional<Path> joined(const Path& copy, const std::vector<Run>& runs, double distance,
                           double slack) {
    std::vector<PathSeg> all;
    const auto is_joint = [&](P end, P start) { return quv::distance(end, start) <= slack; };
    for (const Run& run : runs) {
        const std::vector<PathSeg> part = sub_path(copy, run.from, run.to).segs;
        if (part.empty()) continue;
        if (!all.empty() && !is_joint(all.back().last(), part.front().first())) {
            if (length(part) < distance) continue;
            if (length(all) >= distance) return {};
            all.clear();
        }
        all.insert(all.end(), part.begin(), part.end());
    }
    if (all.empty() || (copy.closed && !is_joint(all.back().last(), all.front().first())))
        return {};
    return Path{std::move(all), copy.closed};
}

}  // namespace

bool is_simple(const Path& path) {
    return !any_two(path, [&](std::size_t i, std::size_t j) { return meet_apart(path, i, j); });
}

std::optional<Path> parts_with_room(const Path& copy, const Path& path, double distance) {
    // `copy`, the offset copy of `path`, is divided where it crosses or touches itself. If the path
    // is open, it is also divided where it crosses a circle with the radius `distance` around
    // either end of the path, because any part inside these circles is too close to the path.
    Path ends;
    for (const double end : {0.0, path.end()}) {
        if (!path.closed) ends.segs.push_back(PathSeg::around(path.at(end), distance, 0, 2 * pi));
    }
    std::vector<double> at = cuts(copy, ends, OwnSides::CutUpToCorners);
    if (copy.closed && !at.empty()) {
        at.push_back(at.front());
    } else {
        if (at.empty() || at.front() > 0) at.insert(at.begin(), 0);
        if (at.back() < copy.end()) at.push_back(copy.end());
    }
    const double slack = 1e-6 * distance + geom::point_tolerance({path.at(0)});
    const std::vector<Run> runs = runs_with_room(copy, at, path, distance - slack);
    const bool all = runs.size() == 1 && runs[0].from == at.front() && runs[0].to == at.back();
    auto left = all ? std::optional(copy) : joined(copy, runs, distance, slack);
    if (left && crosses_itself(*left)) left.reset();
    return left;
}

}  // namespace path

namespace geom {

bool comes_back(const Pline& pline) {
    if (pline.closed || pline.pts.size() < 3) return false;
    if (!is_one_place(pline.pts.front(), pline.pts.back())) return false;
    const auto path = path::from_geom(without_doubles(pline));
    if (!path || path->segs.size() < 2) return false;
    return !path::run_along(path->segs.front(), path->segs.back());
}

Pline closed(const Pline& pline) {
    std::size_t n = pline.pts.size();
    while (n > 2 && is_one_place(pline.pts[0], pline.pts[n - 1])) --n;
    return {std::span(pline.pts.begin(), n),
            std::span(pline.bulges.begin(), std::min(pline.bulges.size(), n)), true};
}

}  // namespace geom
}  // namespace quv
