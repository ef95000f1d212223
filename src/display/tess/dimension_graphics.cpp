#include <algorithm>
#include <cmath>

#include "base/fonts/fonts.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "model/chosen_lengths.h"
#include "model/geometry/geom.h"

// Draws dimensions: finds their lines, their arrowheads and the place of their text.
//
// The problem: the text of a short dimension must be readable, but it must not cover extension
// lines or the texts of neighbouring dimensions. So its place depends on the length of the
// dimension line. An example is the text "1250" with a text height of 2.5:
//
//    length   place of the text                                   height
//    20       along the dimension line, above it                  2.5
//    8        along the dimension line, above it                  1.9
//    6        across the dimension line, above it                 1.5
//    1.2      beside the end of the dimension line, below it      1.5
//
// If the user has typed a long note as the text, it would have to shrink too much. So it stands
// beyond the ends of the extension lines. The text of a radius or diameter stands inside the circle
// if there is room, and otherwise outside.
namespace quv::tess {
namespace {

/// Distance between a dimension line and the text above it, in text heights.
constexpr double clear = 0.4;
/// The least height of the text of a short dimension, as a share of its usual height.
constexpr double smallest = 0.6;

constexpr double sign(double value) { return value < 0 ? -1 : 1; }

/// Directions are vectors of length 1. A direction counts as horizontal if its y is at most this
/// far from 0, and as vertical if its x is. Because of rounding errors, they are rarely exactly 0.
constexpr double straight = 1e-9;

double readable(double angle) { return is_readable(angle) ? angle : angle + pi; }

/// Returns what a dimension measures, with its rounding errors: a length, or an angle in degrees.
double measured_exactly(const Dim& dim) {
    switch (dim.kind) {
        case DimKind::Radius:
            return dim.r;
        case DimKind::Diameter:
            return 2 * dim.r;
        case DimKind::Angular: {
            const double sweep = sweep_between(dim.a1, dim.a2);
            return dim.arclen ? (dim.ar > 0 ? dim.ar : dim.r) * sweep : sweep * 180 / pi;
        }
        case DimKind::Ordinate:
            return dim.axis_y ? dim.a.y : dim.a.x;
        default:
            return std::abs(dot(dim.b - dim.a, measuring_direction(dim)));
    }
}

bool is_angle(const Dim& dim) { return dim.kind == DimKind::Angular && !dim.arclen; }

/// The largest rounding error of an angle that `measured` assumes, in degrees.
constexpr double largest_angle_error = 1e-5;

/// Returns what a dimension measures, without rounding errors. So parts of equal length show the
/// same number, wherever they lie in the drawing.
double measured(const Dim& dim) {
    const bool has_center = !dim.is_linear() && dim.kind != DimKind::Ordinate;
    const double tolerance =
        has_center ? geom::point_tolerance({dim.c}, dim.r) : geom::point_tolerance({dim.a, dim.b});
    const double turn = std::min(tolerance / dim.r * 180 / pi, largest_angle_error);
    return geom::without_rounding_error(measured_exactly(dim), is_angle(dim) ? turn : tolerance);
}

std::string number_of(const Dim& dim, const DimStyle& style) {
    if (!is_angle(dim)) return dimension_value_text(style, measured(dim));
    return format_fixed_decimals(measured(dim), style.angular_precision) + "°";
}

/// Gives each tolerance in a text such as "12 ±0.1" or "12 +0.1/−0.2" a line of its own.
std::string with_tolerances_below(std::string text) {
    for (const std::string sign : {"±", "+", "−"})
        text = replace_all(text, " " + sign, "\n" + sign);
    for (const std::string_view lower : {"/−", "/-"}) {
        for (std::size_t at = 0; (at = text.find(lower, at)) != text.npos; ++at) {
            const bool is_one_sign = at > 0 && text[at - 1] == '+';  // the user has typed "+/-"
            if (!is_one_sign) text[at] = '\n';
        }
    }
    return text;
}

/// Returns the largest difference between two measured values that can still show the same text. If
/// the values differ by more, their texts are certainly different. So the caller needn't format
/// both values to compare their texts. Returns infinity for fractions such as 1/16, whose texts
/// must always be compared.
double last_digit(const Dim& dim, const DimStyle& style) {
    const auto decimal = [](unsigned decimals) { return std::pow(10, -double(decimals)); };
    if (is_angle(dim)) return decimal(style.angular_precision) + 2 * largest_angle_error;
    const bool has_decimals = style.units.format == UnitFormat::Style::Decimal;
    return has_decimals ? decimal(style.precision) / style.measure : HUGE_VAL;
}

/// Draws one dimension with the sizes of its style.
class Drafter {
  public:
    Drafter(const Dim& dim, const DimStyle& style, std::string_view font)
        : dim_(dim),
          style_(style),
          font_(font),
          height_(dim.text_h.value_or(style.text_height) * style.scale),
          gap_(style.gap * style.scale),
          extension_(style.extension * style.scale),
          arrow_(style.arrow_size * style.scale) {}

    DimGraphics draw() {
        out_.text = dimension_text(dim_, style_);
        switch (dim_.kind) {
            case DimKind::Horizontal:
            case DimKind::Vertical:
            case DimKind::Aligned:
                linear();
                break;
            case DimKind::Radius:
            case DimKind::Diameter:
                radial();
                break;
            case DimKind::Angular:
                angular();
                break;
            case DimKind::Ordinate:
                ordinate();
                break;
        }
        out_.text_height = height_;
        return std::move(out_);
    }

  private:
    /// Places the text. `at` lies at half the height of its first line.
    void place_text(P at, double angle, TextAlign align) {
        out_.text_at = out_.line_middle = at;
        out_.text_angle = angle;
        out_.text_align = align;
    }

    /// Returns the distance from the baseline of the last text line up to the middle of the first
    /// one.
    double above_foot() const {
        const auto more_lines = std::ranges::count(*out_.text, '\n');
        return (0.5 + Text::line_pitch * static_cast<double>(more_lines)) * height_;
    }
    /// Returns the distance from a dimension line up to the middle of the first text line, if the
    /// text stands on the dimension line.
    double above_line() const { return clear * height_ + above_foot(); }
    /// Places horizontal text beside a line that runs through the point `at`. The nearest corner of
    /// the text is next to the line. `side` is the direction from the line to the text, and `room`
    /// an additional distance.
    void place_beside(P at, P side, double room = 0) {
        const P first_line{0, side.y > -straight ? above_foot() : -0.5 * height_};
        place_text(at + side * (clear * height_ + room) + first_line, 0, running(side));
    }
    /// Places horizontal text where a line ends. `at` is the end of the line, and `way` its
    /// direction.
    void place_beyond(P at, P way) {
        place_text(at + P{0, way.y > straight ? above_foot() - 0.5 * height_ : 0}, 0, running(way));
    }
    static TextAlign running(P way) {
        return way.x > -straight ? TextAlign::Left : TextAlign::Right;
    }
    static P upper_side(P along) { return left_of(along) * (along.x > -straight ? 1 : -1); }

    /// Returns the box around the text, which must be horizontal.
    BBox number_box() const {
        const double width = widest_line(), gap = 0.3 * height_;
        const double begin = out_.text_align == TextAlign::Left     ? gap
                             : out_.text_align == TextAlign::Center ? -0.5 * width
                                                                    : -gap - width;
        return BBox::around(out_.text_at + P{begin, -above_foot()},
                            out_.text_at + P{begin + width, 0.5 * height_});
    }
    bool heads_fit(double room, P tip, P other) const {
        return room >= 2 * arrow_ - geom::point_tolerance({tip, other});
    }
    /// Adds an arrowhead at each end of a dimension line. If the line is too short for both, the
    /// arrowheads stand outside and point inwards, each with a short piece of line behind it.
    /// `bend` is an angle by which the arrowheads are turned, to follow an arc.
    void add_heads(double room, const DimGraphics::Arrow& one, const DimGraphics::Arrow& other,
                   double bend = 0) {
        const bool fit = heads_fit(room, one.tip, other.tip);
        for (auto [tip, outwards] : {one, other}) {
            const double turned = outwards + (fit ? bend : pi - bend);
            out_.arrows.push_back({tip, turned});
            if (!fit) {
                const P behind = at_angle(turned) * -arrow_;
                out_.lines.emplace_back(tip + behind, tip + behind * 2);
            }
            bend = -bend;
        }
    }
    /// Whether the text is wider than the dimension line, whose length is `room`. Such a text would
    /// cross the extension lines.
    bool is_wider_than(double room) const { return widest_line() > room; }

    void linear() {
        const P d = measuring_direction(dim_), n = left_of(d);
        const double offset_a = cross(d, dim_.loc - dim_.a);
        const double offset_b = offset_a - cross(d, dim_.b - dim_.a);
        const P p1 = dim_.a + n * offset_a, p2 = dim_.b + n * offset_b;
        const double side_a = sign(offset_a), side_b = sign(offset_b);
        out_.lines = {{dim_.a + n * (side_a * gap_), p1 + n * (side_a * extension_)},
                      {dim_.b + n * (side_b * gap_), p2 + n * (side_b * extension_)},
                      {p1, p2}};
        const double along = direction(p2 - p1);
        const double room = distance(p1, p2);
        add_heads(room, {p1, along + pi}, {p2, along});
        const P middle = midpoint(p1, p2), inwards = n * -side_a;
        const double depth = std::min(std::abs(offset_a), std::abs(offset_b));
        constexpr double longest = 16;
        if (widest_line() > longest * height_ && size_along_line(room) < smallest) {
            place_beyond_ends(middle, along, inwards);  // text too long for the dimension line
        } else if (room <= smallest * height_ + geom::point_tolerance({p1, p2})) {
            place_beside_end(p1, p2, along);  // no room for text between the extension lines
        } else {
            place_between_ends(middle, along, room, inwards, depth);
        }
    }
    double widest_line() const { return text::widest_line(font_, *out_.text, height_); }
    /// Returns by which factor the text must shrink to fit between the extension lines, if it runs
    /// along the dimension line. 0.5 means half of its height.
    double size_along_line(double room) const { return (room - 0.5 * height_) / widest_line(); }
    /// Returns by which factor the text must shrink to fit between the extension lines if it is
    /// turned by 90 degrees. Then the height of the text must fit between the extension lines, not
    /// its width.
    double size_across_line(double room) const {
        return 0.9 * room / (above_foot() + 0.5 * height_);
    }

    /// Places the text of a very short dimension, such as the thickness of a board. The text is
    /// small and stands beside an extension line, below the dimension line. There it can't touch
    /// the texts of neighbouring dimensions, which stand above the dimension line.
    void place_beside_end(P first, P second, double along) {
        height_ *= smallest;
        const P way = at_angle(along);
        const bool is_behind = dot(dim_.loc - second, way) > 0.5 * height_;
        const P end = is_behind ? second : first, outwards = is_behind ? way : way * -1;
        const double angle = readable(along);
        const P reading = at_angle(angle);
        place_text(end - left_of(reading) * ((clear + 0.5) * height_), angle,
                   dot(outwards, reading) > 0 ? TextAlign::Left : TextAlign::Right);
        out_.line_middle = end;
    }
    /// Places the text above the dimension line, between the extension lines. If there is little
    /// room, makes the text smaller, or turns it by 90 degrees. A long turned text stands between
    /// the dimension line and the measured object if the object is near. `depth` is the distance
    /// between the dimension line and the object.
    void place_between_ends(P middle, double along, double room, P inwards, double depth) {
        constexpr double hardly_smaller = 0.8;
        const double level = size_along_line(room), to_next_row = 2.4 * height_;
        if (level < smallest) break_before_tolerances(room);
        const double needed = clear * height_ + widest_line() + clear_of_outline();
        const double upright =
            std::min(size_across_line(room), std::max(smallest, to_next_row / needed));
        const bool is_level = level >= hardly_smaller || level > upright;
        const bool stands_inwards =
            !is_level && smallest * needed > to_next_row && depth < 2 * to_next_row;
        const P away = stands_inwards ? inwards : left_of(at_angle(readable(along)));
        height_ *= std::fmin(1, std::fmax(smallest, is_level ? level : upright));
        const double angle = readable(is_level ? along : direction(away));
        const P at = is_level
                         ? away * above_line()
                         : away * (clear * height_ + 0.5 * widest_line()) +
                               left_of(at_angle(angle)) * (0.5 * (above_foot() - 0.5 * height_));
        place_text(middle + at, angle, TextAlign::Center);
        out_.line_middle = middle;
    }
    /// Gives each tolerance in the text a line of its own. This is for a text that is too long to
    /// run along the dimension line, and is turned by 90 degrees. With shorter lines, it doesn't
    /// reach so far away from the dimension line. But more lines need more room between the
    /// extension lines. If there isn't enough, the text stays as it was.
    void break_before_tolerances(double room) {
        std::string one_line = std::exchange(*out_.text, with_tolerances_below(*out_.text));
        if (size_across_line(room) < smallest) out_.text = std::move(one_line);
    }
    /// Places the text beyond the ends of the extension lines, where a long text has room.
    void place_beyond_ends(P middle, double along, P inwards) {
        const double angle = readable(along);
        const P up = left_of(at_angle(angle)), end = middle - inwards * extension_;
        const double away = dot(up, inwards) < 0 ? above_line() : -(clear + 0.5) * height_;
        place_text(end + up * away, angle, TextAlign::Center);
        out_.line_middle = end;
    }

    double clear_of_outline() const { return 0.2 * height_; }
    /// A point moves from `point` in the direction `u`. Returns after which distances it enters and
    /// leaves a circle with the radius `r` around the centre of the dimension. If it never enters
    /// the circle, the first number is larger than the second.
    std::pair<double, double> stretch_inside(P point, P u, double r) const {
        const P from = point - dim_.c;
        const double aside = cross(u, from), half = std::sqrt(r * r - aside * aside);
        if (std::isnan(half)) return {HUGE_VAL, -HUGE_VAL};
        return {-dot(u, from) - half, -dot(u, from) + half};
    }
    /// Returns how far the text has to move in the direction `u` to lie completely inside the
    /// circle. Returns nothing if that is impossible.
    std::optional<double> way_inside(P u) const {
        double first = -HUGE_VAL, last = HUGE_VAL;
        for (const P corner : number_box().corners()) {
            const auto [enters, leaves] = stretch_inside(corner, u, dim_.r - clear_of_outline());
            first = std::max(first, enters);
            last = std::min(last, leaves);
        }
        if (first > last) return {};
        return std::clamp(0.0, first, last);
    }
    /// Places the text inside the circle, beside the dimension line and as near as possible to the
    /// place that the user has chosen. Returns false if there is no room.
    bool place_inside(P u) {
        std::optional<double> least;
        P best;
        for (const P side : {upper_side(u), upper_side(u) * -1}) {
            place_beside(dim_.loc, side);
            const auto way = way_inside(u);
            if (!way || (least && std::abs(*way) >= std::abs(*least))) continue;
            least = way;
            best = side;
        }
        if (least) place_beside(dim_.loc + u * *least, best);
        return least.has_value();
    }
    /// Places the text of a radius above or below the centre of the circle, where the dimension
    /// line begins. If the circle is too small for that, places the text beside the centre, on the
    /// side opposite to the dimension line.
    void place_behind(P u) {
        const double up = u.y > straight ? -(clear + 0.5) * height_ : above_line();
        place_text(dim_.c + P{0, up}, 0, TextAlign::Center);
        if (way_inside(u) != 0.0) place_beyond(dim_.c, u * -1);
    }
    /// Places the text outside of the circle, at the end of the dimension line. Returns this end.
    /// It lies at the distance `away` from the centre, or farther away if the text would touch the
    /// circle.
    P place_outside(P u, double away) {
        place_beyond(dim_.c + u * away, u);
        double way = 0;
        for (const P corner : number_box().corners()) {
            way = std::max(way, stretch_inside(corner, u, dim_.r + clear_of_outline()).second);
        }
        const P end = dim_.c + u * (away + way);
        place_beyond(end, u);
        return end;
    }

    void radial() {
        const bool diameter = dim_.kind == DimKind::Diameter;
        const P u = unit_towards(dim_.c, dim_.loc);
        const P near = dim_.c + u * dim_.r, far = dim_.c - u * dim_.r;
        if (!diameter && dim_.jog) return jogged(near);
        const double given = distance(dim_.c, dim_.loc);
        const bool reaches_outside = given >= dim_.r - geom::point_tolerance({dim_.c, dim_.loc});
        const bool heads_outside = !heads_fit(2 * dim_.r, near, far);
        P end = near;
        if (heads_outside) {
            end = place_outside(u, std::max(given, dim_.r + 2 * arrow_));
        } else if (reaches_outside) {
            end = place_outside(u, given);
        } else if (!place_inside(u)) {
            const bool has_room_behind = !diameter && dim_.r >= 0.5 * height_ + clear_of_outline();
            if (has_room_behind) place_behind(u);
            if (!has_room_behind) end = place_outside(u, dim_.r + arrow_);
        }
        out_.lines.emplace_back(diameter ? far : dim_.c, end);
        if (diameter) {
            add_heads(2 * dim_.r, {near, direction(u)}, {far, direction(u) + pi});
        } else {
            out_.arrows.push_back({near, direction(u) + (heads_outside ? pi : 0)});
        }
    }
    void jogged(P near) {
        const double jog = 0.8 * height_;
        const P from = *dim_.jog, d = unit_towards(from, near), middle = midpoint(near, from);
        chain({from, middle - d * (0.5 * jog), middle + left_of(d) * jog + d * (0.25 * jog),
               middle + d * (0.5 * jog), near});
        out_.arrows.push_back({near, direction(d)});
        if (distance(dim_.c, dim_.loc) < dim_.r) {
            place_beside(near + d * dot(dim_.loc - near, d), upper_side(d), jog);
        } else {
            out_.lines.emplace_back(near, dim_.loc);
            place_text(dim_.loc, 0, running(dim_.loc - dim_.c));
        }
    }

    void angular() {
        const double r = std::max(dim_.r, 1e-9);
        out_.arcs.push_back({dim_.c, r, dim_.a1, dim_.a2});
        const auto extend = [&](double from, double angle) {
            if (!(from > 0)) return;
            const P ray = at_angle(angle);
            out_.lines.emplace_back(dim_.c + ray * std::min(from, r),
                                    dim_.c + ray * (r + extension_));
        };
        extend(dim_.l1, dim_.a1);
        extend(dim_.l2, dim_.a2);
        // The dimension line is an arc, but the arrowheads are straight. So they are turned a
        // little, to follow the arc.
        const double bend = std::min(arrow_ / r * 0.5, 0.15);
        const double sweep = sweep_between(dim_.a1, dim_.a2);
        add_heads(r * sweep, {dim_.c + at_angle(dim_.a1) * r, dim_.a1 - pi / 2},
                  {dim_.c + at_angle(dim_.a2) * r, dim_.a2 + pi / 2}, bend);

        const double middle = dim_.a1 + sweep / 2;
        double angle = full_turn_remainder(middle - pi / 2);
        const bool stands_inwards = angle > pi / 2 && angle < 3 * pi / 2;
        if (stands_inwards) angle += pi;
        // An arc length has a small arc as a sign above its text. If the text stands below the
        // dimension line, the sign needs room between the two.
        const double sign_size = dim_.arclen ? 0.55 * height_ : 0;
        const double away = stands_inwards
                                ? clear * height_ + std::max(0.5 * height_, 2 * sign_size)
                                : above_line();
        const double beyond = is_wider_than(r * sweep) ? extension_ : 0;
        const P at = dim_.c + at_angle(middle) * (r + beyond + away);
        place_text(at, angle, TextAlign::Center);
        out_.line_middle = dim_.c + at_angle(middle) * (r + beyond);
        if (!dim_.arclen) return;
        out_.arcs.push_back({at + left_of(at_angle(angle)) * sign_size, sign_size, angle + 0.35,
                             angle + pi - 0.35});
    }

    void ordinate() {
        const P a = dim_.a, to = dim_.loc;
        if (dim_.axis_y) {
            const double side = sign(to.x - a.x);
            const P start{a.x + side * gap_, a.y};
            const double third = (to.x - start.x) / 3;
            chain({start, {start.x + third, a.y}, {start.x + 2 * third, to.y}, to});
            place_text({to.x + 0.3 * side * height_, to.y}, 0, beside(side));
        } else {
            const double side = sign(to.y - a.y);
            const P start{a.x, a.y + side * gap_};
            const double third = (to.y - start.y) / 3;
            chain({start, {a.x, start.y + third}, {to.x, start.y + 2 * third}, to});
            place_text({to.x, to.y + 0.3 * side * height_}, pi / 2, beside(side));
        }
    }
    void chain(std::initializer_list<P> points) {
        for (const P* p = points.begin(); p + 1 != points.end(); ++p) {
            out_.lines.emplace_back(p[0], p[1]);
        }
    }
    static TextAlign beside(double side) { return side > 0 ? TextAlign::Left : TextAlign::Right; }

    const Dim& dim_;
    const DimStyle& style_;
    std::string_view font_;
    double height_, gap_, extension_, arrow_;
    DimGraphics out_;
};

std::string length_text(const UnitFormat& units, double length, unsigned decimals) {
    return units.format == UnitFormat::Style::Decimal
               ? format_fixed_decimals(length, decimals)
               : units::format_length(units, length, decimals);
}

/// Returns a tolerance as text. Tolerances are never rounded, because workpieces are manufactured
/// to them. So a tolerance may have more decimals than the length.
std::string deviation_text(const DimStyle& style, double value) {
    return units::exact_length(style.units, value, style.precision);
}

}  // namespace

P measuring_direction(const Dim& dim) {
    if (dim.projection) return at_angle(*dim.projection);
    if (dim.kind == DimKind::Aligned) return unit_towards(dim.a, dim.b);
    const bool upright = dim.kind == DimKind::Ordinate ? dim.axis_y : dim.kind == DimKind::Vertical;
    return upright ? P{0, 1} : P{1, 0};
}

std::string dimension_text(const Dim& dim, const DimStyle& style) {
    const std::string_view sign = dim.kind == DimKind::Diameter ? "Ø"
                                  : dim.kind == DimKind::Radius ? "R"
                                                                : "";
    const std::string number = std::string(sign) + number_of(dim, style);
    std::string_view own = dim.over ? dim.over->view() : "";
    // In older drawings, the text that the user has typed is stored with empty lines above or below
    // it. They kept it away from the texts of neighbouring dimensions, and are no longer needed.
    while (own.starts_with('\n')) own.remove_prefix(1);
    while (own.ends_with('\n')) own.remove_suffix(1);
    return own.empty() ? number : replace_all(own, "<>", number);
}

DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style) {
    return dimension_graphics(dim, style, fonts::default_family);
}
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style, std::string_view font) {
    return Drafter(dim, style, font).draw();
}

std::string dimension_value_text(const DimStyle& style, double length) {
    length *= style.measure;
    std::string text = length_text(style.units, length, style.precision) + style.suffix;
    if (style.tolerance) {
        const auto [upper, lower] = *style.tolerance;
        if (std::abs(upper - lower) < 1e-12) {
            text += " ±" + deviation_text(style, upper);
        } else {
            text += (upper < 0 ? " −" : " +") + deviation_text(style, std::abs(upper)) + "/−" +
                    deviation_text(style, lower);
        }
    }
    if (style.alternate) {
        const DimStyle::Alternate& other = *style.alternate;
        text += "\n[" + format_fixed_decimals(length * other.factor, other.precision) +
                other.suffix + "]";
    }
    return text;
}

bool show_same_number(const Dim& one, const Dim& other, const DimStyle& style) {
    const double tolerance = geom::point_tolerance({one.a, one.b, one.c, other.a, other.b, other.c},
                                                   std::max({one.r, one.ar, other.r, other.ar}));
    const double apart = std::abs(measured_exactly(one) - measured_exactly(other));
    if (apart <= tolerance) return true;
    // Formatting numbers as texts takes long, so the texts are compared only if the numbers are
    // close enough.
    return apart <= last_digit(one, style) + 40 * tolerance &&
           number_of(one, style) == number_of(other, style);
}

}  // namespace quv::tess
