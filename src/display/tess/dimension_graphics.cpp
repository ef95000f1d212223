#include <algorithm>
#include <cmath>

#include "base/fonts/fonts.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "model/chosen_lengths.h"
#include "model/geometry/geom.h"

// Line work and texts of dimensions.
namespace quv::tess {
namespace {

/// Between a dimension line and the number above it, in text heights.
constexpr double clear = 0.4;
/// The share of its size that the number of a short dimension keeps at least.
constexpr double smallest = 0.6;

constexpr double sign(double value) { return value < 0 ? -1 : 1; }

/// Rounding doesn't turn what is level or upright.
constexpr double straight = 1e-9;

double readable(double angle) { return is_readable(angle) ? angle : angle + pi; }

/// A length, or an angle in degrees.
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

/// By how many degrees rounding may turn an angle. Its arc may be drawn in the corner itself.
constexpr double finest_turn = 1e-5;

/// The same wherever it was taken.
double measured(const Dim& dim) {
    const bool has_center = !dim.is_linear() && dim.kind != DimKind::Ordinate;
    const double near =
        has_center ? geom::closeness({dim.c}, dim.r) : geom::closeness({dim.a, dim.b});
    const double turn = std::min(near / dim.r * 180 / pi, finest_turn);
    return geom::settled(measured_exactly(dim), is_angle(dim) ? turn : near);
}

std::string number_of(const Dim& dim, const DimStyle& style) {
    if (!is_angle(dim)) return dimension_value_text(style, measured(dim));
    return format_fixed_decimals(measured(dim), style.angular_precision) + "°";
}

/// "12 ±0.1" or "12 +0.1/−0.2" with a line for each tolerance.
std::string with_tolerances_below(std::string text) {
    for (const std::string sign : {"±", "+", "−"})
        text = replace_all(text, " " + sign, "\n" + sign);
    for (const std::string_view lower : {"/−", "/-"}) {
        for (std::size_t at = 0; (at = text.find(lower, at)) != text.npos; ++at) {
            const bool is_one_sign = at > 0 && text[at - 1] == '+';  // a typed "+/-"
            if (!is_one_sign) text[at] = '\n';
        }
    }
    return text;
}

/// Returns how far two measures may be apart that have the same text. Fractions have no limit here.
double last_digit(const Dim& dim, const DimStyle& style) {
    const auto decimal = [](unsigned decimals) { return std::pow(10, -double(decimals)); };
    if (is_angle(dim)) return decimal(style.angular_precision) + 2 * finest_turn;
    const bool has_decimals = style.units.format == UnitFormat::Style::Decimal;
    return has_decimals ? decimal(style.precision) / style.measure : HUGE_VAL;
}

/// One dimension at the sizes of its style.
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
    /// `at` is the middle of the first line's height.
    void place_text(P at, double angle, TextAlign align) {
        out_.text_at = out_.line_middle = at;
        out_.text_angle = angle;
        out_.text_align = align;
    }

    /// How far the first line stands above the foot of the last one.
    double above_foot() const {
        const auto more_lines = std::ranges::count(*out_.text, '\n');
        return (0.5 + Text::line_pitch * static_cast<double>(more_lines)) * height_;
    }
    /// … and above a line of which the last one is clear.
    double above_line() const { return clear * height_ + above_foot(); }
    /// Level, with a corner beside a line that runs through `at`, to one of its sides.
    void place_beside(P at, P side, double room = 0) {
        const P first_line{0, side.y > -straight ? above_foot() : -0.5 * height_};
        place_text(at + side * (clear * height_ + room) + first_line, 0, running(side));
    }
    /// Level, beginning at `at`, with all lines on the side to which `way` leads.
    void place_beyond(P at, P way) {
        place_text(at + P{0, way.y > straight ? above_foot() - 0.5 * height_ : 0}, 0, running(way));
    }
    static TextAlign running(P way) {
        return way.x > -straight ? TextAlign::Left : TextAlign::Right;
    }
    static P upper_side(P along) { return left_of(along) * (along.x > -straight ? 1 : -1); }

    /// Where a level number stands.
    BBox number_box() const {
        const double width = widest_line(), gap = 0.3 * height_;
        const double begin = out_.text_align == TextAlign::Left     ? gap
                             : out_.text_align == TextAlign::Center ? -0.5 * width
                                                                    : -gap - width;
        return BBox::around(out_.text_at + P{begin, -above_foot()},
                            out_.text_at + P{begin + width, 0.5 * height_});
    }
    bool heads_fit(double room, P tip, P other) const {
        return room >= 2 * arrow_ - geom::closeness({tip, other});
    }
    /// Both heads of a line that is too short for them stand outside and point inwards, each
    /// with a short piece of line behind it.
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
    /// Whether the number would cross what is at both ends of its line: tolerances are long.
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
        if (widest_line() > longest * height_ && level_size(room) < smallest) {
            place_beyond_ends(middle, along, inwards);  // a long note
        } else if (room <= smallest * height_ + geom::closeness({p1, p2})) {
            place_beside_end(p1, p2, along);  // an upright number would touch both extension lines
        } else {
            place_between_ends(middle, along, room, inwards, depth);
        }
    }
    double widest_line() const { return text::widest_line(font_, *out_.text, height_); }
    /// The share of its size at which a level number fits between the extension lines.
    double level_size(double room) const { return (room - 0.5 * height_) / widest_line(); }
    /// … and at which the lines of an upright one do, side by side.
    double upright_size(double room) const { return 0.9 * room / (above_foot() + 0.5 * height_); }

    /// Small, beside the extension lines of a partition or a board, where only the tail of an arrow
    /// lies. Numbers of neighbours are above the line, so this one is below.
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
    /// Between the extension lines, where no number of a neighbour can be. Those of short
    /// dimensions get smaller, or stand upright above their line. A long upright number would reach
    /// into the next row there, so it stands towards what is measured, if that is near at `depth`:
    /// further away lie other rows.
    void place_between_ends(P middle, double along, double room, P inwards, double depth) {
        constexpr double hardly_smaller = 0.8;
        const double level = level_size(room), to_next_row = 2.4 * height_;
        if (level < smallest) break_before_tolerances(room);
        const double needed = clear * height_ + widest_line() + clear_of_outline();
        const double upright =
            std::min(upright_size(room), std::max(smallest, to_next_row / needed));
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
    /// Unless the lines have no room side by side.
    void break_before_tolerances(double room) {
        std::string one_line = std::exchange(*out_.text, with_tolerances_below(*out_.text));
        if (upright_size(room) < smallest) out_.text = std::move(one_line);
    }
    /// Outside, clear of the ends of the extension lines.
    void place_beyond_ends(P middle, double along, P inwards) {
        const double angle = readable(along);
        const P up = left_of(at_angle(angle)), end = middle - inwards * extension_;
        const double away = dot(up, inwards) < 0 ? above_line() : -(clear + 0.5) * height_;
        place_text(end + up * away, angle, TextAlign::Center);
        out_.line_middle = end;
    }

    double clear_of_outline() const { return 0.2 * height_; }
    /// From where to where a point lies in a circle around the centre when it goes along `u`.
    /// One that never does has its first place behind the last.
    std::pair<double, double> stretch_inside(P point, P u, double r) const {
        const P from = point - dim_.c;
        const double aside = cross(u, from), half = std::sqrt(r * r - aside * aside);
        if (std::isnan(half)) return {HUGE_VAL, -HUGE_VAL};
        return {-dot(u, from) - half, -dot(u, from) + half};
    }
    /// How far the number has to go along `u` to lie in the circle, all of it.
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
    /// Beside the line, as near to where it was placed as the circle has room.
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
    /// Behind the centre, from where the line of a radius begins. A rounded corner has room there;
    /// a whole circle has some for what is shorter.
    void place_behind(P u) {
        const double up = u.y > straight ? -(clear + 0.5) * height_ : above_line();
        place_text(dim_.c + P{0, up}, 0, TextAlign::Center);
        if (way_inside(u) != 0.0) place_beyond(dim_.c, u * -1);
    }
    /// At the end of a line that reaches so far, or further, until the circle is clear of it.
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
        const bool reaches_outside = given >= dim_.r - geom::closeness({dim_.c, dim_.loc});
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
        // Arrowheads are straight; turned a little, they follow the arc.
        const double bend = std::min(arrow_ / r * 0.5, 0.15);
        const double sweep = sweep_between(dim_.a1, dim_.a2);
        add_heads(r * sweep, {dim_.c + at_angle(dim_.a1) * r, dim_.a1 - pi / 2},
                  {dim_.c + at_angle(dim_.a2) * r, dim_.a2 + pi / 2}, bend);

        const double middle = dim_.a1 + sweep / 2;
        double angle = full_turn_remainder(middle - pi / 2);
        const bool stands_inwards = angle > pi / 2 && angle < 3 * pi / 2;
        if (stands_inwards) angle += pi;
        // The sign of an arc length is above the number, which may be towards the arc.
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

/// A part is made by these, so none is rounded to the decimals of a long length, and what
/// is no fraction has decimals.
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
    // Older drawings have empty lines around it, which kept it clear of other numbers.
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
    const double near = geom::closeness({one.a, one.b, one.c, other.a, other.b, other.c},
                                        std::max({one.r, one.ar, other.r, other.ar}));
    const double apart = std::abs(measured_exactly(one) - measured_exactly(other));
    if (apart <= near) return true;
    // Texts take long to write, so they are only compared where they may be the same.
    return apart <= last_digit(one, style) + 40 * near &&
           number_of(one, style) == number_of(other, style);
}

}  // namespace quv::tess
