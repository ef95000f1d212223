#include "display/tess/wide_polyline.h"

#include <cmath>
#include <optional>

#include "model/geometry/path.h"

namespace quv::tess {
namespace {

/// A vertex between two segments of a wide polyline.
struct Corner {
    P at, arrives, leaves;  // the vertex, and the directions of both segments
    /// The vector from the vertex to the point where the left sides of both segments meet. The
    /// right sides meet on the opposite side of the vertex. Absent if these points lie too far
    /// away.
    std::optional<P> mitre;
    /// Whether both segments can simply end at the points where their sides meet. For that, they
    /// must be straight and long enough.
    bool fits = false;

    /// Returns 1 if the left sides of the segments lie on the outside of the corner, and -1 if the
    /// right sides do.
    double outer_side() const { return cross(arrives, leaves) > 0 ? -1 : 1; }
};

std::optional<P> mitre_between(P arrives, P leaves, double half_width) {
    const P sum = left_of(arrives) + left_of(leaves);
    const double square = dot(sum, sum);
    if (!(square * mitre_limit * mitre_limit >= 4)) return {};
    return sum * (2 * half_width / square);
}

/// The segments of a polyline, without segments of length 0, and the corners between the segments.
class WidePolyline {
  public:
    WidePolyline(const Pline& pline, double half_width) : half_width_(half_width) {
        for (std::size_t i = 0; i < pline.segment_count(); ++i) {
            const PathSeg segment = path::segment(pline, i);
            if (segment.length() >= 1e-9) segments_.push_back(segment);
        }
        if (segments_.empty() && pline.segment_count() > 0)
            // Keeps one segment without length, so that the user can still click the polyline.
            segments_.push_back(path::segment(pline, 0));
        goes_round_ = segments_.size() > 1 &&
                      (pline.closed || pline.pts[0] == pline.pts[pline.pts.size() - 1]);
    }
    std::span<const PathSeg> segments() const { return segments_; }

    /// Returns the corner at which segment `i` begins. Returns nothing if the polyline begins or
    /// ends there.
    std::optional<Corner> corner_before(std::size_t i) const {
        if (i == segments_.size()) i = 0;
        if (i == 0 && !goes_round_) return {};
        const PathSeg &last = segments_[i > 0 ? i - 1 : segments_.size() - 1], &next = segments_[i];
        Corner corner{next.first(), path::heading(last, 1), path::heading(next, 0)};
        corner.mitre = mitre_between(corner.arrives, corner.leaves, half_width_);
        const auto has_room = [&](const PathSeg& segment) {
            return !segment.arc &&
                   2 * std::abs(dot(*corner.mitre, corner.arrives)) <= segment.length();
        };
        corner.fits = corner.mitre && has_room(last) && has_room(next);
        return corner;
    }

  private:
    std::vector<PathSeg> segments_;
    double half_width_;
    bool goes_round_ = false;
};

/// Fills the segments of a wide polyline, and the gaps at the outer sides of its corners.
class Filler {
  public:
    Filler(DisplaySink& sink, double half_width, double tolerance, ColorWord color)
        : sink_(sink), half_width_(half_width), tolerance_(tolerance), color_(color) {}

    void straight(const PathSeg& line, const std::optional<Corner>& before,
                  const std::optional<Corner>& after) const {
        const P side = left_of(unit_towards(line.a, line.b)) * half_width_;
        const P from = before && before->fits ? *before->mitre : side;
        const P to = after && after->fits ? *after->mitre : side;
        quad(line.a + from, line.a - from, line.b + to, line.b - to);
    }
    void curved(const PathSeg& arc) const {
        std::optional<P> last;
        arc_points(arc.c, arc.r, arc.start, arc.sweep,
                   chord_count(arc.sweep, arc.r + half_width_, tolerance_), [&](P p) {
                       const P side = unit_towards(arc.c, p) * half_width_;
                       if (last) {
                           const P last_side = unit_towards(arc.c, *last) * half_width_;
                           quad(*last + last_side, *last - last_side, p + side, p - side);
                       }
                       last = p;
                   });
    }
    void outside(const Corner& corner) const {
        const double side = corner.outer_side() * half_width_;
        const P a = corner.at + left_of(corner.arrives) * side,
                b = corner.at + left_of(corner.leaves) * side;
        if (distance(a, b) <= tolerance_) return;
        if (!corner.mitre) return sink_.triangle(corner.at, a, b, color_);
        const P tip = corner.at + *corner.mitre * corner.outer_side();
        sink_.triangle(corner.at, a, tip, color_);
        sink_.triangle(corner.at, tip, b, color_);
    }

  private:
    void quad(P a1, P a2, P b1, P b2) const {
        sink_.triangle(a1, a2, b1, color_);
        sink_.triangle(b1, a2, b2, color_);
    }

    DisplaySink& sink_;
    double half_width_, tolerance_;
    ColorWord color_;
};

}  // namespace

void draw_wide_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                        ColorWord color) {
    const WidePolyline wide(pline, half_width);
    const Filler fill(sink, half_width, tolerance, color);
    std::optional<Corner> before = wide.corner_before(0);
    for (std::size_t i = 0; i < wide.segments().size(); ++i) {
        const PathSeg& segment = wide.segments()[i];
        const std::optional<Corner> after = wide.corner_before(i + 1);
        segment.arc ? fill.curved(segment) : fill.straight(segment, before, after);
        if (after && !after->fits) fill.outside(*after);
        before = after;
    }
}

void add_corners(BBox& box, const Pline& pline, double half_width) {
    const WidePolyline wide(pline, half_width);
    for (std::size_t i = 0; i < wide.segments().size(); ++i) {
        const std::optional<Corner> corner = wide.corner_before(i);
        if (corner && corner->mitre) box.add(corner->at + *corner->mitre * corner->outer_side());
    }
}

}  // namespace quv::tess
