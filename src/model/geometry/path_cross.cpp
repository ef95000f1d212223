#include <algorithm>

#include "model/geometry/geom.h"
#include "model/geometry/segment_boxes.h"

// Finds where paths meet, and which position on a path is nearest to a point.
namespace quv::path {
namespace {

/// Returns the distance up to which two points on a segment count as the same point.
double point_tolerance(const PathSeg& segment) {
    return geom::point_tolerance({segment.a, segment.b, segment.c}, segment.r);
}

/// Returns the position of an angle on an arc, as a share of the arc's sweep: 0 at the start and 1
/// at the end. An angle outside the arc gives a share below 0 if it is nearer to the start, and
/// above 1 if it is nearer to the end.
double share_of_sweep(const PathSeg& arc, double angle) {
    const double way = full_turn_remainder(arc.sweep < 0 ? arc.start - angle : angle - arc.start);
    const double sweep = std::abs(arc.sweep);
    const bool before_start = way >= (sweep + 2 * pi) / 2;
    return (before_start ? way - 2 * pi : way) / sweep;
}

/// Rounds a position on a segment to an end of the segment, if it is close enough. Returns 0 or 1
/// if `share` differs from this number by no more than `slack`, else `share` itself.
double snapped_to_end(double share, double slack) {
    if (std::abs(share) <= slack) return 0;
    return std::abs(share - 1) <= slack ? 1 : share;
}

using Shares = std::vector<std::pair<double, double>>;

double nearest_share(const PathSeg& segment, P point) {
    const P way = segment.b - segment.a;
    const double share = segment.arc ? share_of_sweep(segment, direction(point - segment.c))
                                     : dot(point - segment.a, way) / dot(way, way);
    const double length = segment.length();
    if (!(length >= 1e-12)) return 0;
    return snapped_to_end(std::clamp(share, 0.0, 1.0), point_tolerance(segment) / length);
}

/// Collects the places where two segments meet.
class Meetings {
  public:
    Meetings(const PathSeg& s1, const PathSeg& s2)
        : s1_(s1), s2_(s2), tolerance_(std::max(point_tolerance(s1), point_tolerance(s2))) {}
    Shares shares;

    double tolerance() const { return tolerance_; }
    /// Adds the place where two segments cross. `u1` and `u2` are its positions on the two
    /// segments, as shares of their lengths. The place may lie beyond an end of a segment. `sine`
    /// is the sine of the angle at which the segments cross.
    ///
    /// At a small angle, the segments stay close together for a long way. So the end of one segment
    /// can touch the other segment, although they would cross only beyond this end.
    void add(double u1, double u2, double sine) {
        const double together = tolerance_ / sine, length1 = s1_.length(), length2 = s2_.length();
        // If the segments stay together on the whole length of the shorter one, they run along each
        // other, which doesn't count as meeting.
        if (!(together < std::min(length1, length2))) return;
        const double end1 = snapped_to_end(u1, together / length1),
                     end2 = snapped_to_end(u2, together / length2);
        if ((end1 == 0 || end1 == 1) && at_end(end1, nearest_share(s2_, s1_.at(end1)))) return;
        if ((end2 == 0 || end2 == 1) && at_end(nearest_share(s1_, s2_.at(end2)), end2)) return;
        if (std::min(u1, u2) >= 0 && std::max(u1, u2) <= 1) shares.emplace_back(u1, u2);
    }

  private:
    bool at_end(double u1, double u2) {
        if (distance(s1_.at(u1), s2_.at(u2)) > tolerance_) return false;
        shares.emplace_back(u1, u2);
        return true;
    }

    const PathSeg &s1_, &s2_;
    double tolerance_;
};

Shares line_meets_line(const PathSeg& s1, const PathSeg& s2) {
    Meetings meetings(s1, s2);
    const P way1 = s1.b - s1.a, way2 = s2.b - s2.a, gap = s2.a - s1.a;
    const double turn = cross(way1, way2), sine = std::abs(turn) / (length(way1) * length(way2));
    meetings.add(cross(gap, way2) / turn, cross(gap, way1) / turn, sine);
    return std::move(meetings.shares);
}

/// Returns the least value to pass to `Meetings::add` as the sine of the angle between a segment
/// and an arc of the radius r. Where a segment only touches an arc, the angle is 0, and `add` can't
/// divide by its sine.
double touching_sine(double tolerance, double r) { return std::sqrt(2 * tolerance / r); }

Shares line_meets_arc(const PathSeg& line, const PathSeg& arc) {
    Meetings meetings(line, arc);
    const auto params = geom::line_circle_params(line.a, line.b, arc.c, arc.r);
    const double chord = params.empty() ? 0 : (params.back() - params.front()) * line.length();
    const double sine = std::max(chord / 2 / arc.r, touching_sine(meetings.tolerance(), arc.r));
    for (const double t : params) {
        const P at = line.a + (line.b - line.a) * t;
        meetings.add(t, share_of_sweep(arc, direction(at - arc.c)), sine);
    }
    return std::move(meetings.shares);
}

Shares arc_meets_arc(const PathSeg& s1, const PathSeg& s2) {
    Meetings meetings(s1, s2);
    const auto points = geom::circle_circle_points(s1.c, s1.r, s2.c, s2.r);
    const double chord = points.empty() ? 0 : distance(points.front(), points.back());
    // The sine of the angle at which a line crosses a circle is half the chord divided by the
    // radius. For two circles, it is half their common chord divided by this r.
    const double r = s1.r * s2.r / distance(s1.c, s2.c);
    const double sine = std::max(chord / 2 / r, touching_sine(meetings.tolerance(), r));
    for (const P p : points) {
        meetings.add(share_of_sweep(s1, direction(p - s1.c)),
                     share_of_sweep(s2, direction(p - s2.c)), sine);
    }
    return std::move(meetings.shares);
}

}  // namespace

std::vector<std::pair<double, double>> segment_intersections(const PathSeg& s1, const PathSeg& s2) {
    if (!s1.arc) return s2.arc ? line_meets_arc(s1, s2) : line_meets_line(s1, s2);
    if (s2.arc) return arc_meets_arc(s1, s2);
    Shares shares = line_meets_arc(s2, s1);
    for (auto& [u1, u2] : shares) std::swap(u1, u2);
    return shares;
}

std::vector<double> intersection_params(const Path& p, const Path& q) {
    const SegmentBoxes boxes(q);
    std::vector<double> params;
    for (std::size_t i = 0; i < p.segs.size(); ++i) {
        boxes.near(p.segs[i], 0, [&](std::size_t j) {
            for (const auto& [u1, u2] : segment_intersections(p.segs[i], q.segs[j])) {
                params.push_back(static_cast<double>(i) + u1);
            }
            return true;
        });
    }
    return params;
}

namespace {

/// Adds the positions where a path meets itself, except for its corners. With `OwnSides::Cut`, also
/// leaves out places that are closer to a corner than a thousandth of the shorter segment. The
/// reason: where a path goes on smoothly from one segment to the next, rounding errors can make the
/// two segments cross there.
void add_own_meetings(const Path& path, OwnSides own, std::vector<double>& params) {
    const double hair_share = own == OwnSides::Cut ? 1e-3 : 0;
    std::vector<double> ways{0};  // length of the path before each segment
    for (const PathSeg& segment : path.segs) ways.push_back(ways.back() + segment.length());
    const SegmentBoxes boxes(path);
    for (std::size_t i = 0; i < path.segs.size(); ++i) {
        const PathSeg& one = path.segs[i];
        boxes.near(one, 0, [&](std::size_t k) {
            if (k <= i) return true;
            const PathSeg& other = path.segs[k];
            const double hair =
                std::max(point_tolerance(one), std::min(one.length(), other.length()) * hair_share);
            for (const auto& [u1, u2] : segment_intersections(one, other)) {
                const double loop = ways[k] + u2 * other.length() - (ways[i] + u1 * one.length());
                const double rest = path.closed ? ways.back() - loop : loop;
                if (std::min(loop, rest) <= hair) continue;
                params.push_back(static_cast<double>(i) + u1);
                params.push_back(static_cast<double>(k) + u2);
            }
            return true;
        });
    }
}

}  // namespace

std::vector<double> cuts(const Path& p, const Path& edges, OwnSides own) {
    std::vector<double> params = intersection_params(p, edges);
    if (own != OwnSides::Ignored) add_own_meetings(p, own, params);
    if (p.closed) std::ranges::replace(params, p.end(), 0.0);
    std::ranges::sort(params);
    const auto same = [&](double t1, double t2) { return is_one_place(p, t1, t2); };
    params.erase(std::unique(params.begin(), params.end(), same), params.end());
    return params;
}

bool is_one_place(const Path& path, double t1, double t2) {
    const auto [low, high] = std::minmax(t1, t2);
    if (low == high || (path.closed && low == 0 && high == path.end())) return true;
    // If a corner of the path lies between the two positions, they are not the same place: a
    // position very close to a corner is always rounded to the corner itself.
    if (high > std::floor(low) + 1) return false;
    const PathSeg& segment = path.segs[static_cast<std::size_t>(low)];
    return (high - low) * segment.length() <= point_tolerance(segment);
}

double nearest_param(std::span<const PathSeg> segments, P point) {
    double nearest = 0, shortest = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < segments.size(); ++i) {
        const double share = nearest_share(segments[i], point);
        const double way = distance(point, segments[i].at(share));
        if (way < shortest) {
            shortest = way;
            nearest = static_cast<double>(i) + share;
        }
    }
    return nearest;
}

}  // namespace quv::path
