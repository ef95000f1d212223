#include <algorithm>
#include <cmath>

#include "base/fonts/fonts.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "model/chosen_lengths.h"

// Line work and texts of dimensions.
namespace quv::tess {
namespace {

/// Between a dimension line and the number above it, in text heights.
constexpr double clear = 0.4;

constexpr double sign(double value) { return value < 0 ? -1 : 1; }

double readable(double angle) { return is_readable(angle) ? angle : angle + pi; }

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
          arrow_(style.arrow_size * style.scale) {
        out_.text_height = height_;
    }

    DimGraphics draw() {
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
        return std::move(out_);
    }

  private:
    void set_text(const std::string& measured) {
        const bool replaced = dim_.over && !dim_.over->empty();
        out_.text = replaced ? replace_all(*dim_.over, "<>", measured) : measured;
    }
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
    /// Level, with a lower corner beside a line that runs through `at`.
    void place_level(P at, P along, double room) {
        const P up = left_of(along) * (along.x < 0 ? -1 : 1);
        place_text(at + up * (clear * height_ + room) + P{0, above_foot()}, 0,
                   up.x >= 0 ? TextAlign::Left : TextAlign::Right);
    }

    /// Both heads of a line that is too short for them stand outside and point inwards, each
    /// with a short piece of line behind it.
    void add_heads(double room, const DimGraphics::Arrow& one, const DimGraphics::Arrow& other,
                   double bend = 0) {
        const bool fit = room >= 2 * arrow_;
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
    bool is_wider_than(double room) const {
        return text::widest_line(font_, *out_.text, height_) > room;
    }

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
        const double angle = readable(along);
        set_text(dimension_value_text(style_, std::abs(dot(dim_.b - dim_.a, d))));
        const P up = left_of(at_angle(angle));
        P foot = midpoint(p1, p2), at = foot + up * above_line();
        if (is_wider_than(room)) {
            // They end beyond the line; on its other side they come from what is measured.
            const bool above = dot(up, n * side_a) > 0;
            foot = foot + n * (side_a * extension_);
            at = above ? foot + up * above_line() : foot - up * ((clear + 0.5) * height_);
        }
        place_text(at, angle, TextAlign::Center);
        out_.line_middle = foot;
    }

    void radial() {
        const bool diameter = dim_.kind == DimKind::Diameter;
        const P u = unit_towards(dim_.c, dim_.loc);
        const P near = dim_.c + u * dim_.r, far = dim_.c - u * dim_.r;
        const bool jogged = !diameter && dim_.jog;
        const std::string value = dimension_value_text(style_, diameter ? 2 * dim_.r : dim_.r);
        set_text((diameter ? "Ø" : "R") + value);
        // A number for which a hole has no room stands beside it, and leaves some for a head there.
        const bool heads_outside = !jogged && dim_.r < arrow_;
        const double given = distance(dim_.c, dim_.loc);
        double away = given;
        if (heads_outside) {
            away = std::max(given, dim_.r + 2 * arrow_);
        } else if (diameter && given < dim_.r && is_wider_than(2 * dim_.r)) {
            away = dim_.r + arrow_;
        }
        const bool inside = away < dim_.r;
        const P loc = away == given ? dim_.loc : dim_.c + u * away;
        const P end = inside ? near : loc;
        const double jog = 0.8 * height_;
        P towards_near = u;
        if (jogged) {
            const P d = unit_towards(*dim_.jog, near), middle = midpoint(near, *dim_.jog);
            chain({*dim_.jog, middle - d * (0.5 * jog),
                   middle + left_of(d) * jog + d * (0.25 * jog), middle + d * (0.5 * jog), near});
            if (!inside) out_.lines.emplace_back(near, end);
            towards_near = d;
        } else {
            out_.lines.emplace_back(diameter ? far : dim_.c, end);
        }
        if (diameter) {
            add_heads(2 * dim_.r, {near, direction(u)}, {far, direction(u) + pi});
        } else {
            out_.arrows.push_back({near, direction(towards_near) + (heads_outside ? pi : 0)});
        }
        if (inside) {
            const P at = near + towards_near * dot(dim_.loc - near, towards_near);
            place_level(at, towards_near, jogged ? jog : 0);
        } else {
            place_text(loc, 0, u.x >= 0 ? TextAlign::Left : TextAlign::Right);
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
        if (dim_.arclen) {
            set_text(dimension_value_text(style_, (dim_.ar > 0 ? dim_.ar : r) * sweep));
        } else {
            set_text(format_fixed_decimals(sweep * 180 / pi, style_.angular_precision) + "°");
        }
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
            set_text(dimension_value_text(style_, a.y));
            place_text({to.x + 0.3 * side * height_, to.y}, 0, beside(side));
        } else {
            const double side = sign(to.y - a.y);
            const P start{a.x, a.y + side * gap_};
            const double third = (to.y - start.y) / 3;
            chain({start, {a.x, start.y + third}, {to.x, start.y + 2 * third}, to});
            set_text(dimension_value_text(style_, a.x));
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
    return units::exact_length(style.units, value, style.precision, style.units.denominator);
}

}  // namespace

P measuring_direction(const Dim& dim) {
    if (dim.projection) return at_angle(*dim.projection);
    if (dim.kind == DimKind::Aligned) return unit_towards(dim.a, dim.b);
    return dim.kind == DimKind::Horizontal ? P{1, 0} : P{0, 1};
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

}  // namespace quv::tess
