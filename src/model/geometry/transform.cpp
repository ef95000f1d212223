#include <algorithm>
#include <numeric>

#include "base/text.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "model/stored_names.h"

namespace quv {

Affine Affine::rotate(P about, double angle) {
    const P x = at_angle(angle);
    const P rest = about - P{x.x * about.x - x.y * about.y, x.y * about.x + x.x * about.y};
    return {x.x, -x.y, x.y, x.x, rest.x, rest.y};
}

Affine Affine::mirror(P a, P b) {
    const P along = unit_towards(a, b);
    const double c = along.x * along.x - along.y * along.y;
    const double s = 2 * along.x * along.y;
    return {c, s, s, -c, a.x - (c * a.x + s * a.y), a.y - (s * a.x - c * a.y)};
}

Affine operator*(const Affine& outer, const Affine& inner) {
    const P x = outer.turn({inner.m00, inner.m10});
    const P y = outer.turn({inner.m01, inner.m11});
    const P moved = outer({inner.tx, inner.ty});
    return {x.x, y.x, x.y, y.y, moved.x, moved.y};
}

Affine TableAxes::placed_by(const Affine& placement) const {
    if (!placement.mirrors()) return placement;
    const bool reads = is_readable(direction(placement.turn(along)));
    const Affine sides = Affine::mirror({}, reads ? along : left_of(along));
    return placement * Affine::move(middle) * sides * Affine::move(P{} - middle);
}

namespace geom {
namespace {

struct PlacesAndSizes {
    const Affine& transform;
    double factor;

    void place(P& p) const { p = transform(p); }
    void places(Points& list) const {
        list = Points::build(list.size(), [&](std::size_t i) { return transform(list[i]); });
    }
    void size(double& length) const { length *= factor; }
    void number(double&) const {}
    void numbers(Numbers&) const {}
};

/// The direction of a mirrored text. Its characters aren't reversed, so that it stays readable, but
/// the text covers the same area as its true mirror image would.
struct Reading {
    double rotation;
    // Whether the characters of the true mirror image would follow each other from right to left.
    // The readable text then starts at the other end of the image.
    bool starts_at_image_end;
};
Reading reading_of_image(const Affine& mirror, double rotation) {
    const P along = mirror.turn(at_angle(rotation));
    const bool reads = is_readable(direction(along));
    return {direction(reads ? along : P{} - along), !reads};
}

double sum(const std::vector<double>& sizes) {
    return std::accumulate(sizes.begin(), sizes.end(), 0.0);
}

/// Returns the direction of a gradient's axis of symmetry, relative to the gradient's angle. The
/// colours on both sides of this axis are the same. So a gradient can be mirrored by rotating it.
double gradient_axis(const Grad& grad) {
    const std::string_view name = grad.name;
    if (name.ends_with("HEMISPHERICAL") || name.ends_with("CURVED")) return pi / 2;
    // A spherical gradient may have its centre at the top left of the hatch. Its axis of symmetry
    // then runs diagonally, from the top left to the bottom right.
    return name.ends_with("SPHERICAL") ? 3 * pi / 4 : 0;
}

/// Returns the direction of a hatch pattern's axis of symmetry, relative to the pattern's angle.
/// Most patterns stand upright, like grass, and have their axis at 90°. When a hatch is mirrored,
/// its pattern is only rotated. This looks the same, because the pattern is symmetrical about this
/// axis.
double upright_of(const Hatch& hatch) { return runs_aslant(hatch) ? 3 * pi / 4 : pi / 2; }

/// Transforms the angles of a geometry. In a reflection, also changes the sign of other values that
/// depend on the direction of rotation, such as the bulges of a polyline.
class Directions {
  public:
    Directions(const Affine& transform, double text_growth)
        : transform_(transform), mirrors_(transform.mirrors()), text_growth_(text_growth) {}

    void operator()(Arc& arc) const { turn_ends(arc.a1, arc.a2); }
    void operator()(Pline& pline) const {
        if (!mirrors_) return;
        const Numbers& bulges = pline.bulges;
        pline.bulges = Numbers::build(bulges.size(), [&](std::size_t i) { return -bulges[i]; });
    }
    void operator()(Ellipse& ellipse) const {
        turn(ellipse.rot);
        if (!mirrors_ || ellipse.full()) return;
        const double a1 = *ellipse.a1;
        ellipse.a1 = -*ellipse.a2;
        ellipse.a2 = -a1;
    }
    void operator()(Text& text) const {
        if (!mirrors_) return turn(text.rot);
        const auto [p, rotation, align] = on_mirror_image(
            {text.p, text.rot, text.align}, text.h * text_growth_, text.s, transform_);
        text.p = p;
        text.rot = rotation;
        text.align = align;
    }
    void operator()(Insert& insert) const {
        if (mirrors_) {
            insert.sx = -insert.sx;
            insert.rot += pi;
        }
        turn(insert.rot);
    }
    void operator()(Shared<Hatch>& box) const {
        Hatch& hatch = box.edit();
        hatch.htype == HatchType::Gradient ? turn_colors(hatch.grad) : turn_pattern(hatch);
    }
    void operator()(Shared<Dim>& box) const {
        Dim& dim = box.edit();
        if (dim.kind == DimKind::Angular) {
            turn_ends(dim.a1, dim.a2);
            if (mirrors_) std::swap(dim.l1, dim.l2);
        }
        if (dim.kind == DimKind::Horizontal || dim.kind == DimKind::Vertical) turn_measure(dim);
        if (dim.kind == DimKind::Ordinate) turn_axis(dim);
    }
    void operator()(Shared<Table>& box) const {
        Table& table = box.edit();
        if (!is_similarity(transform_)) stretch(table);
        turn(table.rot);
    }
    void operator()(auto&) const {}

  private:
    /// Transforms an angle. If its direction stays the same, the angle keeps exactly the number
    /// that the user has entered.
    void turn(double& angle) const {
        const double now = map_direction(transform_, angle);
        if (std::abs(std::remainder(now - angle, 2 * pi)) > 1e-12) angle = now;
    }
    /// Transforms the start and end angle of an arc. A reflection swaps them, since arcs always run
    /// counter-clockwise.
    void turn_ends(double& a1, double& a2) const {
        turn(a1);
        turn(a2);
        if (mirrors_) std::swap(a1, a2);
    }
    /// Adapts the widths of a table's columns and the heights of its rows to a transform that
    /// scales x and y differently.
    void stretch(Table& table) const {
        const P along = at_angle(table.rot);
        // The factor by which the scale of the whole table is multiplied.
        const double factor = std::max(length_factor(transform_), 1e-300);
        const double wider = length(transform_.turn(along)) / factor;
        const double higher = length(transform_.turn(left_of(along))) / factor;
        for (double& width : table.cols) width *= wider;
        for (double& height : table.rows) height *= higher;
        table.th *= higher;
    }
    void turn_colors(Grad& grad) const {
        constexpr double degree = pi / 180;
        const double way = grad.angle * degree + gradient_axis(grad);
        const double turn = std::remainder(map_direction(transform_, way) - way, 2 * pi);
        // A gradient that is only moved keeps its angle exactly as the user entered it.
        if (std::abs(turn) > 1e-12) grad.angle = std::remainder(grad.angle + turn / degree, 360);
    }
    void turn_pattern(Hatch& hatch) const {
        if (!mirrors_) return turn(hatch.angle);
        // If x and y are scaled differently, the lines of the pattern and its axis would turn by
        // different angles. The whole pattern turns by the angle of its lines.
        const double upright = upright_of(hatch);
        const double lines = map_direction(transform_, hatch.angle + upright - pi / 2);
        hatch.angle = std::remainder(lines - pi / 2 - upright, 2 * pi);
    }
    void turn_measure(Dim& dim) const {
        const double old = dim.projection.value_or(dim.kind == DimKind::Vertical ? pi / 2 : 0);
        double way = std::fmod(map_direction(transform_, old), pi);
        if (way < 0) way += pi;
        const bool vertical = std::abs(std::cos(way)) < 1e-10;
        const bool oblique = !vertical && std::abs(std::sin(way)) > 1e-10;
        dim.kind = vertical ? DimKind::Vertical : DimKind::Horizontal;
        dim.projection = oblique ? std::optional(way) : std::nullopt;
    }

    /// Decides whether an ordinate dimension shows x or y after the transform. If the measured axis
    /// is slanted now, the direction of the leader decides.
    void turn_axis(Dim& dim) const {
        const P axis = at_angle(map_direction(transform_, dim.axis_y ? pi / 2 : 0));
        const bool slanted = std::min(std::abs(axis.x), std::abs(axis.y)) > 1e-10;
        dim.axis_y = slanted ? dim.leads_along_x() : std::abs(axis.y) > std::abs(axis.x);
    }

    const Affine& transform_;
    bool mirrors_;
    double text_growth_;
};

/// Returns a circle, arc or ellipse as an ellipse. Returns nothing for other kinds.
std::optional<Ellipse> as_ellipse(const Geom& geom) {
    if (const auto* circle = std::get_if<Circle>(&geom)) {
        return Ellipse{circle->c, circle->r, circle->r, 0, {}, {}};
    }
    if (const auto* arc = std::get_if<Arc>(&geom)) {
        return Ellipse{arc->c, arc->r, arc->r, 0, arc->a1, arc->a2};
    }
    if (const auto* ellipse = std::get_if<Ellipse>(&geom)) return *ellipse;
    return {};
}

/// Transforms a circle, arc or ellipse by a transform that doesn't keep circles round; the result
/// is an ellipse. In all other cases, does nothing and returns false.
bool distort(Geom& geom, const Affine& transform) {
    if (is_similarity(transform)) return false;
    const auto ellipse = as_ellipse(geom);
    if (ellipse) geom = transform_ellipse(*ellipse, transform);
    return ellipse.has_value();
}

void transform_parts(Geom& geom, const Affine& transform, double text_growth = 1) {
    const auto* table = std::get_if<Shared<Table>>(&geom);
    const Affine placement = table ? axes_of(**table).placed_by(transform) : transform;
    walk_parts(geom, PlacesAndSizes{placement, length_factor(placement)});
    std::visit(Directions(placement, text_growth), geom);
}

void scale_constant_width(Props& props, double factor) {
    if (factor == 1 || !props.present()) return;
    const auto width = props.number(stored::constant_width);
    if (width && *width > 0) props.set_number(stored::constant_width, *width * factor);
}

}  // namespace

bool runs_aslant(const Hatch& hatch) {
    if (hatch.htype == HatchType::User) return false;
    constexpr std::string_view slanted[]{"ANSI3", "GOST_GLASS", "SACNCR", "STEEL", "ZIGZAG"};
    const std::string name = ascii_upper(hatch.pattern);
    const auto begins = [&](std::string_view start) { return name.starts_with(start); };
    return std::ranges::any_of(slanted, begins);
}

double length_factor(const Affine& transform) {
    const double factor = std::sqrt(std::abs(transform.determinant()));
    // The factor of a rotation may differ from 1 by a rounding error, which must not change
    // lengths.
    return std::abs(factor - 1) <= 1e-12 ? 1 : factor;
}

std::optional<Affine> inverse(const Affine& t) {
    const double d = t.determinant();
    if (d == 0 || !std::isfinite(1 / d)) return {};
    const Affine turn{t.m11 / d, -t.m01 / d, -t.m10 / d, t.m00 / d, 0, 0};
    const P back = turn.turn({t.tx, t.ty});
    return Affine{turn.m00, turn.m01, turn.m10, turn.m11, -back.x, -back.y};
}

bool is_similarity(const Affine& t) {
    const double x = std::hypot(t.m00, t.m10), y = std::hypot(t.m01, t.m11);
    return std::abs(x - y) <= std::max({x, y, 1.0}) * 1e-10 &&
           std::abs(t.m00 * t.m01 + t.m10 * t.m11) <= x * y * 1e-10;
}

double map_direction(const Affine& transform, double angle) {
    return direction(transform.turn(at_angle(angle)));
}

TextPlace on_mirror_image(const TextPlace& text, double height, std::string_view lines,
                          const Affine& mirror) {
    const auto [rotation, starts_at_image_end] = reading_of_image(mirror, text.rotation);
    if (starts_at_image_end) {
        const bool left = text.align == TextAlign::Left, right = text.align == TextAlign::Right;
        return {text.p, rotation, left ? TextAlign::Right : right ? TextAlign::Left : text.align};
    }
    // The true mirror image would be upside down, with its first line at the bottom. The readable
    // text covers the same area, but has its first line at the top. `higher` is the distance
    // between the baselines of these two first lines.
    const auto more_lines = static_cast<double>(std::ranges::count(lines, '\n'));
    const double higher = height * (Text::line_pitch * more_lines - 1);
    return {text.p + left_of(at_angle(rotation)) * higher, rotation, text.align};
}

TableAxes axes_of(const Table& table) {
    const P along = at_angle(table.rot);
    const P width = along * (table.s * sum(table.cols));
    const P height = left_of(along) * (table.s * sum(table.rows));
    return {table.p + (width - height) * 0.5, along};
}

void transform_geom(Geom& geom, const Affine& transform) {
    if (!distort(geom, transform)) transform_parts(geom, transform);
}

void transform_entity(Entity& entity, const Affine& transform, double text_growth) {
    scale_constant_width(entity.props, length_factor(transform));
    if (distort(entity.geom, transform)) return;
    transform_parts(entity.geom, transform, text_growth);
    // "assoc" links an entity to the object on which it was drawn. After the transform, the entity
    // no longer lies on this object.
    if (entity.props.has("assoc")) entity.props.erase("assoc");
}

Ellipse transform_ellipse(const Ellipse& ellipse, const Affine& transform) {
    const P u = transform.turn(at_angle(ellipse.rot) * ellipse.rx);
    const P v = transform.turn(left_of(at_angle(ellipse.rot)) * ellipse.ry);
    const double xx = u.x * u.x + v.x * v.x, yy = u.y * u.y + v.y * v.y;
    const double xy = u.x * u.y + v.x * v.y;

    Ellipse image;
    image.c = transform(ellipse.c);
    image.rot = std::atan2(2 * xy, xx - yy) / 2;
    image.rx = std::sqrt((xx + yy + std::hypot(xx - yy, 2 * xy)) / 2);
    // The smaller radius is calculated from the area, so that it keeps all digits if the ellipse is
    // very flat.
    image.ry = image.rx > 0 ? std::abs(cross(u, v)) / image.rx : 0;
    if (ellipse.full()) return image;

    const P along = at_angle(image.rot);
    const auto carried = [&](double t) {
        const P offset = u * std::cos(t) + v * std::sin(t);
        return std::atan2(cross(along, offset) / std::max(image.ry, 1e-15),
                          dot(along, offset) / std::max(image.rx, 1e-15));
    };
    image.a1 = carried(*ellipse.a1);
    image.a2 = carried(*ellipse.a2);
    if (transform.mirrors()) std::swap(image.a1, image.a2);
    return image;
}

std::vector<Affine> instance_transforms(const Insert& insert, P block_base) {
    const P x = at_angle(insert.rot) * insert.sx, y = left_of(at_angle(insert.rot)) * insert.sy;
    const Affine placed{x.x, y.x, x.y, y.y, insert.p.x, insert.p.y};
    if (!insert.arr) return {placed * Affine::move(P{} - block_base)};

    std::vector<Affine> items;
    const Affine from_base = Affine::move(insert.arr->o - block_base);
    for (const auto& item : insert.arr->placements()) {
        Affine turned = Affine::rotate({}, item.angle);
        turned.tx = item.dx;
        turned.ty = item.dy;
        items.push_back(placed * turned * from_base);
    }
    return items;
}

}  // namespace geom
}  // namespace quv
