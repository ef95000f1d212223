#include "model/geometry/spline.h"

#include "model/geometry/geom.h"

// Converts splines to chords, and measures their length and area.
//
// Between two knots, a spline is one smooth curve. This curve is halved until a chord or a parabola
// is close enough to each part. `span` is the number of the knot at which such a curve begins.
namespace quv::geom {
namespace {

/// The highest degree with which a spline is calculated. The time for each point grows with the
/// square of the degree, and a damaged file may contain any number. Users draw splines of much
/// lower degrees.
constexpr std::size_t highest_degree = 64;

struct WeightedPoint {
    double x, y, w;
};

bool usable_knots(const Numbers& knots, std::size_t order, std::size_t points) {
    return knots.size() == points + order &&
           std::ranges::all_of(knots, [](double k) { return std::isfinite(k); }) &&
           std::ranges::is_sorted(knots) && knots[order - 1] < knots[points];
}

std::vector<double> clamped_uniform_knots(std::size_t order, std::size_t points) {
    const std::size_t degree = order - 1;
    std::vector<double> knots(points + order, 1.0);
    for (std::size_t i = 0; i < points; ++i) {
        knots[i] = i <= degree
                       ? 0
                       : static_cast<double>(i - degree) / static_cast<double>(points - degree);
    }
    return knots;
}

double weight(const Spline& spline, std::size_t i) {
    const double w = i < spline.weights.size() ? spline.weights[i] : 1;
    return std::isfinite(w) && w > 0 ? w : 1;
}

P de_boor(std::span<const WeightedPoint> control, std::span<const double> knots, std::size_t degree,
          std::size_t span, double u) {
    std::array<WeightedPoint, highest_degree + 1> blend;
    std::copy_n(control.begin() + static_cast<std::ptrdiff_t>(span - degree), degree + 1,
                blend.begin());
    for (std::size_t round = 1; round <= degree; ++round) {
        for (std::size_t j = degree; j >= round; --j) {
            const double low = knots[span - degree + j], high = knots[span + 1 + j - round];
            const double share = low < high ? (u - low) / (high - low) : 0;
            const auto mix = [share](double a, double b) { return a + (b - a) * share; };
            const WeightedPoint& before = blend[j - 1];
            blend[j] = {mix(before.x, blend[j].x), mix(before.y, blend[j].y),
                        mix(before.w, blend[j].w)};
        }
    }
    const WeightedPoint& end = blend[degree];
    return {end.x / end.w, end.y / end.w};
}

/// Returns the control points relative to the first one, multiplied by their weights. In a drawing
/// with large coordinates, these smaller numbers have smaller rounding errors.
std::vector<WeightedPoint> weighted_offsets(const Spline& spline) {
    std::vector<WeightedPoint> control;
    control.reserve(spline.pts.size());
    for (std::size_t i = 0; i < spline.pts.size(); ++i) {
        const double w = weight(spline, i);
        const P p = (spline.pts[i] - spline.pts.front()) * w;
        control.push_back({p.x, p.y, w});
    }
    return control;
}

BBox box_of(const Points& points) {
    BBox box;
    for (const P p : points) box.add(p);
    return box;
}
double diagonal(const Points& points) {
    const BBox box = box_of(points);
    return distance(box.min, box.max);
}

SplineMeasures operator+(SplineMeasures a, SplineMeasures b) {
    return {a.area + b.area, a.length + b.length};
}

/// Calculates points, the area and the length of a spline. Goes from each knot to the next, so that
/// no part of the curve is missed, however short it is.
class SplineSampler {
  public:
    /// If `places` is given, the spline is followed closely only within these boxes.
    SplineSampler(const Spline& spline, std::span<const BBox> places)
        : spline_(spline),
          places_(places),
          degree_(std::clamp<std::uint64_t>(spline.degree, 1,
                                            std::min(spline.pts.size() - 1, highest_degree))),
          origin_(spline.pts.front()),
          size_(diagonal(spline.pts)),
          control_(weighted_offsets(spline)),
          knots_(usable_knots(spline.knots, degree_ + 1, control_.size())
                     ? spline.knots.copy()
                     : clamped_uniform_knots(degree_ + 1, control_.size())) {}

    /// Returns the area and the length of the spline. Replaces short parts of the curve by
    /// parabolas. Each time the parts are halved, the error of the area falls to 1/16.
    SplineMeasures measures() const {
        SplineMeasures sum;
        const P start = offset(degree_, knots_[degree_]);
        P last = start;
        for (std::size_t span = degree_; span < control_.size(); ++span) {
            const double from = knots_[span], to = knots_[span + 1];
            if (!(from < to)) continue;
            const Place begin{from, offset(span, from)}, end{to, offset(span, to)};
            const double u = (from + to) / 2;
            const Place middle{u, offset(span, u)};
            sum = sum + straight(last, begin.p) +
                  refined(span, begin, middle, end, bent(begin.p, middle.p, end.p), 0);
            last = end.p;
        }
        sum.area += cross(last, start) / 2;
        return sum;
    }

    /// Returns points whose chords deviate from the spline by no more than the tolerance. Returns
    /// nothing if more than `most` points are needed.
    std::optional<std::vector<P>> points(double tolerance, std::size_t most) {
        tolerance_ = tolerance;
        most_ = most;
        points_.clear();
        std::size_t last = degree_;
        // The point where the curve of the previous span ends, and the next one usually begins.
        // Absent if the next curve may begin elsewhere: after a knot where the spline can jump, or
        // after a span whose curve was replaced by a single point.
        std::optional<P> reached;
        for (std::size_t span = degree_; span < control_.size(); ++span) {
            const double from = knots_[span], to = knots_[span + 1];
            if (!(from < to)) {
                reached.reset();  // the curve may jump at this knot
                continue;
            }
            last = span;
            const BBox part = hull(span);
            if (!points_.empty() && (is_small(part) || !is_sought(part))) {
                // This span of the spline is tiny, or lies outside of the boxes `places_` for which
                // the caller needs the curve. So a single point replaces the curve of the span.
                add(spline_.pts[span]);
                reached.reset();
                continue;
            }
            const P start = reached ? *reached : at(span, from), end = at(span, to);
            reached = end;
            add(start);
            if (is_straight(span)) {
                add(end);
                continue;
            }
            follow(span, {from, start}, {(from + to) / 2, at(span, (from + to) / 2)}, {to, end}, 0);
            if (points_.size() > most_) return {};
        }
        const P end = at(last, knots_[last + 1]);
        if (points_.size() > 1 && distance(points_.back(), end) <= tolerance_) points_.pop_back();
        points_.push_back(end);
        return std::move(points_);
    }

  private:
    struct Place {
        double u;
        P p;
    };
    /// Returns the box around the control points of a span. The curve between the two knots lies
    /// inside.
    BBox hull(std::size_t span) const {
        BBox box;
        for (std::size_t i = span - degree_; i <= span; ++i) box.add(spline_.pts[i]);
        return box;
    }
    /// Whether the control points of a span are so close together that any of them can stand for
    /// the curve.
    bool is_small(const BBox& hull) const { return distance(hull.min, hull.max) <= tolerance_; }
    /// Whether the control points of a span follow one another along a straight line. The curve is
    /// straight then, too.
    bool is_straight(std::size_t span) const {
        const P from = spline_.pts[span - degree_], to = spline_.pts[span];
        for (std::size_t i = span - degree_ + 1; i <= span; ++i) {
            const P step = spline_.pts[i] - spline_.pts[i - 1];
            if (dot(step, to - from) < 0) return false;
            if (distance_to_segment(spline_.pts[i], from, to) > tolerance_ / 2) return false;
        }
        return true;
    }
    bool is_sought(const BBox& part) const {
        const auto meets = [&](const BBox& place) { return place.meets(part); };
        return places_.empty() || std::ranges::any_of(places_, meets);
    }
    P offset(std::size_t span, double u) const {
        return de_boor(control_, knots_, degree_, span, u);
    }
    P at(std::size_t span, double u) const { return origin_ + offset(span, u); }

    static SplineMeasures straight(P a, P b) { return {cross(a, b) / 2, distance(a, b)}; }
    /// Returns the length of a parabola through three points, and the area between the parabola and
    /// the two straight lines from its ends to the origin. The parameter of the parabola is 0 at
    /// `a`, 1/2 at `middle` and 1 at `b`.
    static SplineMeasures bent(P a, P middle, P b) {
        const double beside = cross(middle - a, b - middle) / 2;
        const double halves = distance(a, middle) + distance(middle, b);
        return {cross(a, b) / 2 + beside * 4 / 3, halves + (halves - distance(a, b)) / 3};
    }
    /// Returns the length of a part of the curve, and the area between this part and the two
    /// straight lines from its ends to the origin. Replaces the part by two parabolas, and halves
    /// them until the result hardly changes. `whole` is the result for a single parabola in place
    /// of the part.
    SplineMeasures refined(std::size_t span, Place from, Place middle, Place to,
                           SplineMeasures whole, int depth) const {
        const auto between = [&](Place a, Place b) {
            const double u = (a.u + b.u) / 2;
            return Place{u, offset(span, u)};
        };
        const Place before = between(from, middle), behind = between(middle, to);
        const SplineMeasures first = bent(from.p, before.p, middle.p);
        const SplineMeasures second = bent(middle.p, behind.p, to.p);
        const SplineMeasures halves = first + second;
        const double near = size_ * 1e-9;
        // Comparisons with NaN are false, so the halving also ends if coordinates are damaged.
        const bool is_coarse = std::abs(halves.length - whole.length) > near ||
                               std::abs(halves.area - whole.area) > near * size_;
        if (depth == deepest || (depth > 0 && !is_coarse)) return halves;
        return refined(span, from, before, middle, first, depth + 1) +
               refined(span, middle, behind, to, second, depth + 1);
    }
    /// Adds a point, unless it is closer to the last one than the tolerance.
    void add(P p) {
        if (points_.empty() || distance(points_.back(), p) > tolerance_) points_.push_back(p);
    }
    void follow(std::size_t span, Place from, Place middle, Place to, int depth) {
        const auto between = [&](Place a, Place b) {
            const double u = (a.u + b.u) / 2;
            return Place{u, at(span, u)};
        };
        const Place before = between(from, middle), behind = between(middle, to);
        const auto is_off = [&](Place place) {
            return distance_to_segment(place.p, from.p, to.p) > tolerance_;
        };
        // The middle of an S-shaped curve lies on the chord. So points at a quarter and at three
        // quarters are checked, too.
        const bool bends = is_off(middle) || is_off(before) || is_off(behind);
        BBox part;
        for (const Place& place : {from, before, middle, behind, to}) part.add(place.p);
        const bool is_far = depth > 2 && !is_sought(part.grown(distance(part.min, part.max)));
        if (!bends || is_far || depth == deepest || points_.size() > most_) return add(to.p);
        follow(span, from, before, middle, depth + 1);
        follow(span, middle, behind, to, depth + 1);
    }

    static constexpr int deepest = 24;  // limits how often the curve between two knots is halved

    const Spline& spline_;
    std::span<const BBox> places_;
    std::size_t degree_;
    P origin_;
    double size_;
    std::vector<WeightedPoint> control_;
    std::vector<double> knots_;
    double tolerance_ = 0;
    std::size_t most_ = 0;
    std::vector<P> points_;
};

}  // namespace

std::vector<P> spline_points(const Spline& spline, double tolerance, std::size_t most,
                             std::span<const BBox> places) {
    const std::size_t n = spline.pts.size();
    if (n < 2) return spline.pts.copy();
    const BBox box = box_of(spline.pts);
    SplineSampler sampler(spline, places);
    tolerance = std::max(
        {tolerance, distance(box.min, box.max) * 1e-9, point_tolerance({box.min, box.max})});
    for (;; tolerance *= 4) {  // four times the tolerance takes half as many points
        if (auto points = sampler.points(tolerance, most + n)) return std::move(*points);
    }
}

std::vector<P> fine_spline_points(const Spline& spline, std::span<const BBox> places) {
    return spline_points(spline, diagonal(spline.pts) * 1e-7, 32768, places);
}

SplineMeasures measures_of(const Spline& spline) {
    if (spline.pts.size() < 2) return {};
    return SplineSampler(spline, {}).measures();
}

bool is_closed(const Spline& spline) {
    if (spline.pts.size() < 3) return false;
    const double everything = std::numeric_limits<double>::infinity();
    const std::vector<P> ends = spline_points(spline, everything);
    return is_one_place(ends.front(), ends.back());
}

}  // namespace quv::geom
