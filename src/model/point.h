#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

namespace quv {

inline constexpr double pi = std::numbers::pi;

/// A point or a vector, in drawing units.
struct P {
    double x = 0;
    double y = 0;

    friend constexpr bool operator==(P a, P b) { return a.x == b.x && a.y == b.y; }
    friend constexpr P operator+(P a, P b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr P operator-(P a, P b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr P operator*(P a, double f) { return {a.x * f, a.y * f}; }
    friend constexpr P operator*(double f, P a) { return a * f; }
};

constexpr double dot(P a, P b) { return a.x * b.x + a.y * b.y; }
constexpr double cross(P a, P b) { return a.x * b.y - a.y * b.x; }
/// Returns the vector turned by 90° to the left.
constexpr P left_of(P a) { return {-a.y, a.x}; }
inline double length(P a) { return std::hypot(a.x, a.y); }
inline double distance(P a, P b) { return length(b - a); }
inline double direction(P a) { return std::atan2(a.y, a.x); }
inline P at_angle(double angle) { return {std::cos(angle), std::sin(angle)}; }
inline bool finite(P a) { return std::isfinite(a.x) && std::isfinite(a.y); }
constexpr P midpoint(P a, P b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }
/// Returns the unit vector from a to b; (1, 0) if they are closer than 1e-9.
inline P unit_towards(P a, P b) {
    const double way = distance(a, b);
    return way < 1e-9 ? P{1, 0} : (b - a) * (1 / way);
}

/// Whether text in this direction (an angle as `direction` returns it) reads from left to right, or
/// upwards if it is vertical.
inline bool is_readable(double angle) { return angle > -(pi / 2 - 1e-6) && angle <= pi / 2 + 1e-6; }

/// Returns the angle reduced to [0, 2π).
inline double full_turn_remainder(double angle) {
    const double rest = std::fmod(angle, 2 * pi);
    return rest < 0 ? rest + 2 * pi : rest;
}
/// Returns the counter-clockwise angle from a1 to a2. If it is below 1e-9, returns a full turn.
inline double sweep_between(double a1, double a2) {
    const double sweep = full_turn_remainder(a2 - a1);
    return sweep < 1e-9 ? 2 * pi : sweep;
}

/// An axis-aligned bounding box. It is empty until something is added.
struct BBox {
    P min{std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    P max{-std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity()};

    /// Returns false for an empty box, and for a box with a coordinate that is not a number.
    bool valid() const { return min.x <= max.x && min.y <= max.y; }
    /// Extends the box to a point. Ignores a coordinate that is not a number.
    void add(P p) {
        if (p.x < min.x) min.x = p.x;
        if (p.y < min.y) min.y = p.y;
        if (p.x > max.x) max.x = p.x;
        if (p.y > max.y) max.y = p.y;
    }
    void add(const BBox& other) {
        if (!other.valid()) return;
        add(other.min);
        add(other.max);
    }
    /// Whether the two boxes overlap or touch.
    bool meets(const BBox& o) const {
        return min.x <= o.max.x && max.x >= o.min.x && min.y <= o.max.y && max.y >= o.min.y;
    }
    bool contains(P p) const {
        return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y;
    }
    bool contains(const BBox& o) const { return contains(o.min) && contains(o.max); }
    double width() const { return max.x - min.x; }
    double height() const { return max.y - min.y; }
    P center() const { return midpoint(min, max); }
    /// Returns the corners in their order around the box, beginning with `min`.
    std::array<P, 4> corners() const { return {min, {max.x, min.y}, max, {min.x, max.y}}; }
    /// Returns the area that both boxes cover; an empty box if they don't meet.
    BBox common(const BBox& o) const {
        return {{std::max(min.x, o.min.x), std::max(min.y, o.min.y)},
                {std::min(max.x, o.max.x), std::min(max.y, o.max.y)}};
    }
    BBox grown(double by) const { return {{min.x - by, min.y - by}, {max.x + by, max.y + by}}; }
    static BBox around(P a, P b) {
        BBox box;
        box.add(a);
        box.add(b);
        return box;
    }
    friend bool operator==(const BBox&, const BBox&) = default;
};

/// A transform that maps (x, y) to (m00·x + m01·y + tx, m10·x + m11·y + ty).
struct Affine {
    double m00 = 1, m01 = 0, m10 = 0, m11 = 1, tx = 0, ty = 0;

    P operator()(P p) const { return {m00 * p.x + m01 * p.y + tx, m10 * p.x + m11 * p.y + ty}; }
    /// Transforms a vector: applies the matrix without the translation.
    P turn(P v) const { return {m00 * v.x + m01 * v.y, m10 * v.x + m11 * v.y}; }
    double determinant() const { return m00 * m11 - m01 * m10; }
    bool mirrors() const { return determinant() < 0; }

    /// Returns the bounding box of a transformed box; an empty box stays empty.
    BBox box_of(const BBox& box) const {
        BBox image;
        if (!box.valid()) return image;
        for (const P corner : box.corners()) image.add((*this)(corner));
        return image;
    }

    static Affine move(P by) { return {1, 0, 0, 1, by.x, by.y}; }
    static Affine rotate(P about, double angle);
    static Affine scale(P about, double factor) {
        return {factor, 0, 0, factor, about.x - about.x * factor, about.y - about.y * factor};
    }
    /// Returns the reflection across the line through a and b.
    static Affine mirror(P a, P b);
    /// Returns the transform that applies `inner` first, then `outer`.
    friend Affine operator*(const Affine& outer, const Affine& inner);
    friend bool operator==(const Affine&, const Affine&) = default;
};

/// The middle of a table and the direction of its rows.
struct TableAxes {
    P middle, along;
    TableAxes moved(const Affine& by) const { return {by(middle), by.turn(along)}; }
    /// Returns the transform that takes the table to where `placement` puts it, but keeps it
    /// readable. If `placement` mirrors, the table is first mirrored about its own middle, so that
    /// two reflections cancel out.
    Affine placed_by(const Affine& placement) const;
};

}  // namespace quv
