#include "model/geometry/spline.h"

// Calculates a spline that passes through given points.
namespace quv::geom {
namespace {

/// Returns the parameter of the spline at each of its points. This is the total length of the
/// chords from the first point to this one.
std::vector<double> chord_lengths(const std::vector<P>& points) {
    std::vector<double> at(points.size());
    for (std::size_t i = 1; i < points.size(); ++i) {
        at[i] = at[i - 1] + distance(points[i - 1], points[i]);
    }
    return at;
}

/// Returns the first derivatives of the spline at its points. They are chosen so that the second
/// derivative is continuous, and 0 at the ends of an open spline.
///
/// Each derivative depends on the two neighbouring ones. So all derivatives are calculated from
/// their neighbours again and again. Each round at least halves the errors, so after 60 rounds all
/// derivatives have full precision.
std::vector<P> velocities(const std::vector<P>& points, const std::vector<double>& at,
                          bool closed) {
    const std::size_t last = points.size() - 1;
    std::vector<P> v(points.size());
    const auto slope = [&](std::size_t i) {
        return (points[i + 1] - points[i]) * (1 / (at[i + 1] - at[i]));
    };
    const auto between = [&](std::size_t before, std::size_t after, P v_before, P v_after) {
        const double h0 = at[before + 1] - at[before], h1 = at[after + 1] - at[after];
        const P wanted = (slope(before) * h1 + slope(after) * h0) * 3;
        return (wanted - v_before * h1 - v_after * h0) * (1 / (2 * (h0 + h1)));
    };
    for (int sweep = 0; sweep < 60; ++sweep) {
        for (std::size_t i = 1; i < last; ++i) v[i] = between(i - 1, i, v[i - 1], v[i + 1]);
        if (closed) {
            v[0] = v[last] = between(last - 1, 0, v[last - 1], v[1]);
        } else {
            v[0] = (slope(0) * 3 - v[1]) * 0.5;
            v[last] = (slope(last - 1) * 3 - v[last - 1]) * 0.5;
        }
    }
    return v;
}

}  // namespace

Spline spline_through(std::vector<P> points, bool closed) {
    if (closed) points.push_back(points.front());
    const std::vector<double> at = chord_lengths(points);
    const std::vector<P> v = velocities(points, at, closed);
    const std::size_t last = points.size() - 1;

    std::vector<P> control{points.front()};
    for (std::size_t i = 0; i <= last; ++i) {
        const double back = i > 0 ? at[i - 1] - at[i] : 0;
        const double ahead = i < last ? at[i + 1] - at[i] : 0;
        P point = points[i] + v[i] * ((back + ahead) / 3);
        if (i > 0 && i < last) {
            const P slope = (points[i + 1] - points[i]) * (1 / ahead);
            const P bend = (slope * 6 - v[i] * 4 - v[i + 1] * 2) * (1 / ahead);
            point = point + bend * (back * ahead / 6);
        }
        control.push_back(point);
    }
    control.push_back(points.back());

    std::vector<double> knots(3, 0.0);
    for (double place : at) knots.push_back(place / at.back());
    knots.insert(knots.end(), 3, 1.0);
    return {.pts = control, .degree = 3, .knots = knots};
}

}  // namespace quv::geom
