#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <tuple>
#include <variant>
#include <vector>

#include "base/props.h"
#include "base/shared.h"
#include "model/appearance.h"
#include "model/point.h"

// What an object can be. Plain values with short names, the same names that the
// native file uses. Angles are radians, counter-clockwise from the x axis.
// Lists, texts and large payloads are shared between copies: change one by
// assigning a new one, or through Shared::edit.
namespace quv {

/// An angle that may be absent, in one word.
class OptionalAngle {
  public:
    OptionalAngle() = default;
    OptionalAngle(double angle) : angle_(angle) {}
    explicit operator bool() const { return !std::isnan(angle_); }
    double operator*() const { return angle_; }
    friend bool operator==(OptionalAngle a, OptionalAngle b) { return a ? b && *a == *b : !b; }

  private:
    double angle_ = std::numeric_limits<double>::quiet_NaN();
};

using Points = SharedList<P>;
using Numbers = SharedList<double>;

struct Line {
    P a, b;
    friend bool operator==(const Line&, const Line&) = default;
};
struct Circle {
    P c;
    double r = 0;
    friend bool operator==(const Circle&, const Circle&) = default;
};
/// Runs counter-clockwise from a1 to a2.
struct Arc {
    P c;
    double r = 0, a1 = 0, a2 = 0;
    friend bool operator==(const Arc&, const Arc&) = default;
};
/// bulges[i] is the tangent of a quarter of segment i's signed sweep; missing
/// ones are 0. `closed` adds the segment from the last vertex to the first.
struct Pline {
    Points pts;
    Numbers bulges;
    bool closed = false;

    double bulge(std::size_t segment) const {
        return segment < bulges.size() ? bulges[segment] : 0;
    }
    std::size_t segment_count() const {
        return pts.empty() ? 0 : closed ? pts.size() : pts.size() - 1;
    }
    friend bool operator==(const Pline&, const Pline&) = default;
};
/// A full ellipse unless both a1 and a2 (parameter angles) are there.
struct Ellipse {
    P c;
    double rx = 0, ry = 0, rot = 0;
    OptionalAngle a1, a2;

    bool full() const { return !a1 || !a2; }
    friend bool operator==(const Ellipse&, const Ellipse&) = default;
};
enum class TextAlign : std::uint8_t { Left, Center, Right };
/// A multiline text when `mw` is above 0; then `src` may hold the text as
/// entered, and `s` the lines as shown.
struct Text {
    P p;
    double h = 2.5, rot = 0;
    SharedText s;
    double mw = 0;
    SharedText src;
    TextAlign align = TextAlign::Left;
    bool has_src = false;

    /// From one baseline to the next, in text heights.
    static constexpr double line_pitch = 1.6;
    /// The way from the start of a line to that of the next one, for text of this rotation (in
    /// radians) and height.
    static P next_line_offset(double rot, double height) {
        return left_of(at_angle(rot)) * (-line_pitch * height);
    }
    bool multiline() const { return mw > 0; }
    friend bool operator==(const Text&, const Text&) = default;
};
struct Point {
    P p;
    friend bool operator==(const Point&, const Point&) = default;
};
struct Spline {
    Points pts;
    std::uint64_t degree = 3;
    Numbers knots, weights;
    friend bool operator==(const Spline&, const Spline&) = default;
};
struct ArrayDef;
/// A block shown once, or once for each item of its array.
struct Insert {
    SharedText name;
    P p;
    double sx = 1, sy = 1, rot = 0;
    Shared<ArrayDef> arr;
    friend bool operator==(const Insert&, const Insert&) = default;
};
struct Hatch;
struct Solid {
    Points pts;
    friend bool operator==(const Solid&, const Solid&) = default;
};
struct Donut {
    P c;
    double ri = 0, ro = 0;
    friend bool operator==(const Donut&, const Donut&) = default;
};
/// Hides what lies below its outline.
struct Wipeout {
    Points pts;
    friend bool operator==(const Wipeout&, const Wipeout&) = default;
};
struct Leader {
    Points pts;
    SharedText s;
    double h = 2.5;
    friend bool operator==(const Leader&, const Leader&) = default;
};
struct Dim;
struct Table;
/// Kept but not drawn: everything it carries is in the entity's properties.
struct Other {
    friend bool operator==(const Other&, const Other&) = default;
};

/// The kinds in their fixed order; `Geom::index()` is the kind's number.
using Geom =
    std::variant<Line, Circle, Arc, Pline, Ellipse, Text, Point, Spline, Insert, Shared<Hatch>,
                 Solid, Donut, Wipeout, Leader, Shared<Dim>, Shared<Table>, Other>;

// --- payload records -------------------------------------------------------

namespace array_kind {
struct Rect {
    std::uint64_t cols = 1, rows = 1;
    double dx = 0, dy = 0;
    friend bool operator==(const Rect&, const Rect&) = default;
};
struct Polar {
    std::uint64_t n = 1;
    double fill = 360;  // degrees
    bool rot_items = true;
    P b;  // the items' reference point, from the centre
    friend bool operator==(const Polar&, const Polar&) = default;
};
struct Path {
    std::vector<P> pts;  // from the first point, which is (0, 0)
    bool closed = false;
    std::uint64_t n = 1;
    double sp = 0;
    bool divide = false, align = true;
    std::optional<std::uint64_t> path_id;
    friend bool operator==(const Path&, const Path&) = default;
};
}  // namespace array_kind

/// Items of an associative array, at most 20,000.
struct ArrayDef {
    using Rect = array_kind::Rect;
    using Polar = array_kind::Polar;
    using Path = array_kind::Path;
    std::variant<Rect, Polar, Path> k;
    P o;
    Props extra;

    struct Placement {
        double angle, dx, dy;
    };
    std::vector<Placement> placements() const;
    std::size_t item_count() const;
    friend bool operator==(const ArrayDef&, const ArrayDef&) = default;
};

struct Grad {
    std::string name = "LINEAR";
    std::optional<Color> c1, c2;
    bool one = false;
    double tint = 1;
    double angle = 0;  // degrees
    bool centered = true;
    friend bool operator==(const Grad&, const Grad&) = default;
};

enum class HatchType : std::uint8_t { Solid, Pattern, User, Gradient };

/// How a hatch fills its area. The pattern and its angle, which belong to it, are stored
/// differently by hatches and by the settings of the next one.
struct HatchFill {
    HatchType htype = HatchType::Pattern;
    double scale = 1;
    double spacing = 1;
    bool double_ = false;  // user lines crossed at a right angle
    double transp = 0;     // percent
    std::optional<Color> bg;
    Grad grad;
    std::optional<P> origin;
    friend bool operator==(const HatchFill&, const HatchFill&) = default;
};

/// For whoever goes through all members. One that is missing here doesn't compile.
template <class Fill>
requires std::same_as<std::remove_const_t<Fill>, HatchFill>
auto members_of(Fill& fill) {
    auto& [htype, scale, spacing, crossed, transp, bg, grad, origin] = fill;
    return std::tie(htype, scale, spacing, crossed, transp, bg, grad, origin);
}
template <class Gradient>
requires std::same_as<std::remove_const_t<Gradient>, Grad>
auto members_of(Gradient& grad) {
    auto& [name, c1, c2, one, tint, angle, centered] = grad;
    return std::tie(name, c1, c2, one, tint, angle, centered);
}

struct Hatch : HatchFill {
    std::vector<std::vector<P>> loops;  // closed polygons, the first point not repeated
    SharedText pattern;
    double angle = 0;
    friend bool operator==(const Hatch&, const Hatch&) = default;
};

enum class DimKind : std::uint8_t {
    Horizontal,
    Vertical,
    Aligned,
    Radius,
    Diameter,
    Angular,
    Ordinate
};

struct Dim {
    DimKind kind = DimKind::Horizontal;
    std::optional<double> projection;
    P a, b, loc, c;
    double r = 0, a1 = 0, a2 = 0;
    std::optional<double> text_h;
    std::optional<SharedText> over;
    double l1 = 0, l2 = 0;
    bool arclen = false;
    double ar = 0;
    std::optional<P> jog;
    bool axis_y = false;
    std::optional<SharedText> style;
    double k = 1;  // annotative factor on the style's overall scale

    /// Measures the distance of two points.
    bool is_linear() const { return kind <= DimKind::Aligned; }
    /// What an ordinate dimension measures unless it is told: the coordinate across the way
    /// to the end of its leader.
    bool leads_along_x() const { return std::abs(loc.x - a.x) >= std::abs(loc.y - a.y); }
    friend bool operator==(const Dim&, const Dim&) = default;
};

struct Table {
    P p;  // top left corner
    std::vector<double> rows, cols;
    std::vector<std::vector<std::string>> cells;
    bool title = false;
    double th = 2.5, s = 1, rot = 0;
    /// Texts of a low row are smaller than `th`: they take no more than this of its height.
    static constexpr double text_share = 0.45;
    friend bool operator==(const Table&, const Table&) = default;
};

}  // namespace quv
