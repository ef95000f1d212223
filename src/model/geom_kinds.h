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

// The geometry of each kind of object, as plain values. Members have the short names that the
// native file uses. Angles are in radians, counter-clockwise from the x axis, unless a comment says
// degrees.
//
// Lists, texts and large payloads are shared between copies. To change one, assign a new one or
// call `Shared::edit`.
namespace quv {

/// An angle that may be absent. It takes no more memory than a number: NaN stands for no angle.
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
/// An arc that runs counter-clockwise from the angle a1 to the angle a2.
struct Arc {
    P c;
    double r = 0, a1 = 0, a2 = 0;
    friend bool operator==(const Arc&, const Arc&) = default;
};
/// A polyline of straight segments and arcs. `bulges[i]` is the tangent of a quarter of the arc
/// angle of segment i: 0 for a straight segment, 1 for a counter-clockwise half circle. Bulges
/// missing at the end of the list are 0. If `closed`, one more segment leads from the last vertex
/// to the first.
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
/// An ellipse or, if both angles a1 and a2 are given, an elliptical arc. The angles are parameters
/// of the ellipse, not directions from its centre.
struct Ellipse {
    P c;
    double rx = 0, ry = 0, rot = 0;
    OptionalAngle a1, a2;

    bool full() const { return !a1 || !a2; }
    friend bool operator==(const Ellipse&, const Ellipse&) = default;
};
enum class TextAlign : std::uint8_t { Left, Center, Right };
/// A text with the content `s`. If its width `mw` is above 0, it is a multiline text. `s` then has
/// a line break wherever the text was wrapped. If `has_src` is true, `src` has the text as the user
/// entered it.
struct Text {
    P p;
    double h = 2.5, rot = 0;
    SharedText s;
    double mw = 0;
    SharedText src;
    TextAlign align = TextAlign::Left;
    bool has_src = false;

    /// Distance from one baseline to the next, in text heights.
    static constexpr double line_pitch = 1.6;
    /// Returns the vector from the start of a text line to the start of the next line. `rot` is the
    /// direction of the text in radians.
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
/// A block reference. It shows the block once, or once for each item of the array `arr`.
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
/// An area that hides what lies below it.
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
/// An object of a kind that the program can't draw, but keeps in the file. All its data is in the
/// entity's properties.
struct Other {
    friend bool operator==(const Other&, const Other&) = default;
};

/// The geometry of an object, which is one of these kinds. Their order is fixed, because
/// `Geom::index()` is the number of the kind in `GeomKind`.
using Geom =
    std::variant<Line, Circle, Arc, Pline, Ellipse, Text, Point, Spline, Insert, Shared<Hatch>,
                 Solid, Donut, Wipeout, Leader, Shared<Dim>, Shared<Table>, Other>;

// --- arrays, hatches, dimensions and tables --------------------------------

namespace array_kind {
struct Rect {
    std::uint64_t cols = 1, rows = 1;
    double dx = 0, dy = 0;
    friend bool operator==(const Rect&, const Rect&) = default;
};
struct Polar {
    std::uint64_t n = 1;
    double fill = 360;      // angle over which the items are spread, in degrees
    bool rot_items = true;  // whether each item is rotated by its angle on the circle
    P b;                    // reference point of the first item, relative to the centre
    friend bool operator==(const Polar&, const Polar&) = default;
};
struct Path {
    std::vector<P> pts;  // vertices of the path, relative to the first one
    bool closed = false;
    std::uint64_t n = 1;  // number of items, the copies of the block
    double sp = 0;        // distance between two neighbouring items; unused if `divide` is true
    // `divide`: the items are spread evenly over the whole path. `align`: each item is rotated to
    // the direction of the path.
    bool divide = false, align = true;
    std::optional<std::uint64_t> path_id;  // id of the entity along which the items are placed
    friend bool operator==(const Path&, const Path&) = default;
};
}  // namespace array_kind

/// An associative array: a block reference that shows its block at many places. Each of these
/// copies of the block is an item. An array has at most 20,000 items.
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
    double angle = 0;  // direction of the gradient, in degrees
    bool centered = true;
    friend bool operator==(const Grad&, const Grad&) = default;
};

enum class HatchType : std::uint8_t { Solid, Pattern, User, Gradient };

/// How a hatch fills its area. Pattern name and angle are missing: `Hatch` and `HatchSettings`
/// store them in different forms.
struct HatchFill {
    HatchType htype = HatchType::Pattern;
    double scale = 1;
    double spacing = 1;
    bool double_ = false;  // for the type User: a second set of lines crosses the first at 90°
    double transp = 0;     // transparency in percent
    std::optional<Color> bg;
    Grad grad;
    std::optional<P> origin;
    friend bool operator==(const HatchFill&, const HatchFill&) = default;
};

/// Returns references to all members of a `HatchFill`, for code that reads, writes or compares each
/// of them. If a new member of the struct is missing in this list, the code doesn't compile.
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
    std::vector<std::vector<P>> loops;  // closed polygons; the first point is not repeated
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

/// A dimension. Its kind decides which of these members it uses:
/// - `a` and `b` are the measured points.
/// - `c` and `r` are the centre and radius of a measured circle, or of the arc of an angle.
/// - `a1` and `a2` are the directions of the two sides of an angle.
/// - `loc` is the point where the user has put the dimension line or the text.
struct Dim {
    DimKind kind = DimKind::Horizontal;
    std::optional<double> projection;  // direction in which a rotated dimension measures
    P a, b, loc, c;
    double r = 0, a1 = 0, a2 = 0;
    std::optional<double> text_h;    // text height; absent: that of the style
    std::optional<SharedText> over;  // the user's text, in which <> stands for the measured value
    // For an angular dimension: the distances from `c` at which its two extension lines begin. 0
    // stands for no extension line.
    double l1 = 0, l2 = 0;
    bool arclen = false;   // an angular dimension shows the length of its arc, not the angle
    double ar = 0;         // radius of the arc whose length is shown; 0 if `r` is this radius
    std::optional<P> jog;  // start of a jogged radius line; absent for a line without a jog
    bool axis_y = false;   // whether an ordinate dimension shows y, not x
    std::optional<SharedText> style;
    double k = 1;  // multiplies the overall scale of the style

    /// Whether the dimension measures the distance between two points.
    bool is_linear() const { return kind <= DimKind::Aligned; }
    /// Whether the leader of an ordinate dimension runs more along x than along y. The dimension
    /// then shows the y coordinate, unless the user has chosen the axis.
    bool leads_along_x() const { return std::abs(loc.x - a.x) >= std::abs(loc.y - a.y); }
    friend bool operator==(const Dim&, const Dim&) = default;
};

/// A table. `th` is the text height and `s` the scale of the whole table, which multiplies all its
/// sizes.
struct Table {
    P p;                             // top left corner of the table
    std::vector<double> rows, cols;  // heights of the rows, widths of the columns
    std::vector<std::vector<std::string>> cells;
    bool title = false;
    double th = 2.5, s = 1, rot = 0;
    /// Largest share of a row's height that its text may take. In a row that is too low for the
    /// text height of the table, the text is smaller.
    static constexpr double text_share = 0.45;
    friend bool operator==(const Table&, const Table&) = default;
};

}  // namespace quv
