#include <array>

#include "model/geometry/geom.h"

// Where paths meet, and where they are nearest to a point.
namespace quv::path {
namespace {

constexpr double past_end = 1 + 1e-9;

/// The share of an arc's sweep at which an angle lies, if it lies on the arc.
std::optional<double> share_on_arc(const PathSeg& arc, double angle) {
    const double way = full_turn_remainder(arc.sweep < 0 ? arc.start - angle : angle - arc.start);
    const double sweep = std::abs(arc.sweep);
    if (way / sweep <= past_end) return std::min(way / sweep, 1.0);
    if ((2 * pi - way) / sweep < 1e-9) return 0;
    return {};
}

using Shares = std::vector<std::pair<double, double>>;

Shares line_meets_line(const PathSeg& s1, const PathSeg& s2) {
    const P way1 = s1.b - s1.a, way2 = s2.b - s2.a, gap = s2.a - s1.a;
    const double turn = cross(way1, way2);
    const double parallel = std::max(length(way1), 1.0) * 1e-14 * std::max(length(way2), 1.0);
    if (!(std::abs(turn) > parallel)) return {};
    const double u1 = cross(gap, way2) / turn, u2 = cross(gap, way1) / turn;
    if (!(std::min(u1, u2) >= -1e-9 && std::max(u1, u2) <= past_end)) return {};
    return {{std::clamp(u1, 0.0, 1.0), std::clamp(u2, 0.0, 1.0)}};
}

Shares line_meets_arc(const PathSeg& line, const PathSeg& arc) {
    Shares shares;
    for (const double t : geom::line_circle_params(line.a, line.b, arc.c, arc.r)) {
        if (t < -1e-9 || t > past_end) continue;
        if (const auto u = share_on_arc(arc, direction(line.at(t) - arc.c))) {
            shares.emplace_back(std::clamp(t, 0.0, 1.0), *u);
        }
    }
    return shares;
}

Shares arc_meets_arc(const PathSeg& s1, const PathSeg& s2) {
    Shares shares;
    for (const P p : geom::circle_circle_points(s1.c, s1.r, s2.c, s2.r)) {
        const auto u1 = share_on_arc(s1, direction(p - s1.c));
        const auto u2 = share_on_arc(s2, direction(p - s2.c));
        if (u1 && u2) shares.emplace_back(*u1, *u2);
    }
    return shares;
}

/// Boxes over the segments of a path and over runs of them, so that two sampled
/// curves need not compare every chord with every other.
class SegmentBoxes {
  public:
    explicit SegmentBoxes(const Path& path) : path_(path) {
        for (const PathSeg& segment : path.segs) boxes_.push_back(reach(segment));
        for (std::size_t i = 0; i < boxes_.size(); ++i) {
            if (i % run == 0) runs_.emplace_back();
            runs_.back().add(boxes_[i]);
        }
    }

    /// Calls `visit` with the segments that may meet this one, in order.
    template <class Visit>
    void near(const PathSeg& segment, Visit&& visit) const {
        const BBox box = reach(segment);
        if (!box.valid()) return;
        for (std::size_t r = 0; r < runs_.size(); ++r) {
            if (!runs_[r].meets(box)) continue;
            for (std::size_t i = r * run; i < std::min((r + 1) * run, boxes_.size()); ++i) {
                if (boxes_[i].meets(box)) visit(path_.segs[i]);
            }
        }
    }

  private:
    static constexpr std::size_t run = 64;

    /// The box of a segment and of everything that counts as touching it.
    static BBox reach(const PathSeg& segment) {
        const BBox box = bounds(segment);
        return box.grown(1e-6 + 1e-8 * (box.width() + box.height()));
    }

    const Path& path_;
    std::vector<BBox> boxes_, runs_;
};

double nearest_share(const PathSeg& segment, P point) {
    if (!segment.arc) {
        const P way = segment.b - segment.a;
        const double square = dot(way, way);
        return square < 1e-24 ? 0 : std::clamp(dot(point - segment.a, way) / square, 0.0, 1.0);
    }
    if (const auto share = share_on_arc(segment, direction(point - segment.c))) return *share;
    return distance(point, segment.last()) < distance(point, segment.first()) ? 1 : 0;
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
        boxes.near(p.segs[i], [&](const PathSeg& other) {
            for (const auto& [u1, u2] : segment_intersections(p.segs[i], other)) {
                params.push_back(static_cast<double>(i) + u1);
            }
        });
    }
    return params;
}

std::vector<double> all_intersection_params(const Path& p, std::span<const Path> boundaries) {
    std::vector<double> params;
    for (const Path& boundary : boundaries) {
        for (const double t : intersection_params(p, boundary)) {
            params.push_back(p.closed && t >= p.end() - 1e-9 ? 0 : t);
        }
    }
    return params;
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
