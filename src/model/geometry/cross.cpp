/*
 * Provides tolerances, intersections and distances, and the handling of construction lines. The
 * tolerance grows with the coordinates, and the circle intersections use it to tell touching from
 * crossing. A construction line is stored as a line with two points but stands for a ray or an
 * endless line; `construction_line` turns it into an origin and a direction, on which the later
 * functions build.
 */
#include "model/geometry/geom.h"
#include "model/stored_names.h"

namespace quv::geom {

double point_tolerance(std::initializer_list<P> places, double radius) {
    double largest = 0;
    for (const P p : places) largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
    // The floor of 1e-9 applies up to a sum of about 140,000. At 1,000,000 the tolerance is about
    // 7e-9.
    return std::max(1e-9, 32 * std::numeric_limits<double>::epsilon() * (largest + radius));
}

double point_tolerance(std::span<const P> places) {
    BBox box;
    for (const P p : places) box.add(p);
    // The two corners contain the largest absolute coordinate of the whole list. An empty list
    // gives 0, not the floor of 1e-9.
    return box.valid() ? point_tolerance({box.min, box.max}) : 0;
}

double without_rounding_error(double measure, double tolerance) {
    // Looks for a number with few decimals near `measure`: 9.99999999 becomes 10. With up to 5
    // decimals, the number may differ more from `measure`, because drawings that were moved to the
    // coordinates of a map and back have larger rounding errors.
    const double tolerance_after_map = std::max(tolerance, std::min(20 * tolerance, 2e-7));
    double parts = 1;
    // Starts with the fewest decimals, so the shortest number within tolerance wins. With a
    // tolerance of 1e-9, up to 5 decimals may differ by 2e-8: 2.49999999 fails as 2 and becomes
    // 2.5. NaN fails every comparison and is returned as it is.
    for (int decimals = 0; decimals <= 12; ++decimals, parts *= 10) {
        const double rounded = std::round(measure * parts) / parts;
        if (std::abs(rounded - measure) <= (decimals <= 5 ? tolerance_after_map : tolerance))
            return rounded;
    }
    return measure;
}

bool is_one_place(P a, P b) { return distance(a, b) <= point_tolerance({a, b}); }

std::optional<P> crossing(const Line& one, const Line& other) {
    const P way = one.b - one.a, other_way = other.b - other.a;
    const double turn = cross(way, other_way);
    // Parallel lines have no crossing; the negated test also rejects NaN. The lines count as
    // endless, so the result may lie outside both segments.
    if (!(std::abs(turn) >= 1e-14)) return {};
    return one.a + way * (cross(other.a - one.a, other_way) / turn);
}

std::vector<double> line_circle_params(P a, P b, P center, double r) {
    const double length = distance(a, b), tolerance = point_tolerance({a, b, center}, r);
    if (!(length >= 1e-12)) return {};
    const P along = (b - a) * (1 / length);
    const double foot = dot(center - a, along), away = std::abs(cross(center - a, along));
    if (!(away <= r + tolerance)) return {};
    if (away >= r - tolerance) return {foot / length};
    const double half = std::sqrt((r - away) * (r + away));
    // The results are fractions of the way from `a` to `b` and may lie outside 0 to 1. For a line
    // from (0,0) to (10,0) and a circle of radius 5 around (5,3), `foot` is 5, `away` 3 and `half`
    // 4, which gives 0.1 and 0.9.
    return {(foot - half) / length, (foot + half) / length};
}

std::vector<P> circle_circle_points(P c1, double r1, P c2, double r2) {
    const double gap = distance(c1, c2), tolerance = point_tolerance({c1, c2}, std::max(r1, r2));
    if (!(gap > tolerance) || gap > r1 + r2 + tolerance || gap < std::abs(r1 - r2) - tolerance)
        return {};
    const P way = (c2 - c1) * (1 / gap);
    if (gap >= r1 + r2 - tolerance) return {c1 + way * r1};
    // One circle touches the other from inside. If the first is the smaller one, the point lies on
    // its side away from `c2`: radius 1 at (0,0) and radius 3 at (2,0) touch at (-1,0).
    if (gap <= std::abs(r1 - r2) + tolerance) return {c1 + way * std::copysign(r1, r1 - r2)};
    const double along = (gap * gap + r1 * r1 - r2 * r2) / (2 * gap);
    const P foot = c1 + way * along;
    const P aside = left_of(way) * std::sqrt(std::max((r1 - along) * (r1 + along), 0.0));
    return {foot + aside, foot - aside};
}

P nearest_on_segment(P point, P a, P b) {
    const P way = b - a;
    const double square = dot(way, way);
    return a + way * (square > 0 ? std::clamp(dot(point - a, way) / square, 0.0, 1.0) : 0);
}

double distance_to_segment(P point, P a, P b) {
    return distance(point, nearest_on_segment(point, a, b));
}

bool segment_hits_box(P a, P b, const BBox& box) {
    if (!BBox::around(a, b).meets(box)) return false;
    // The line misses the box only if all corners lie on one side of it.
    const P way = b - a, half = (box.max - box.min) * 0.5;
    constexpr double rounding = 1 + 1e-6;
    // The largest value that the cross product can take between the center and a corner. The line
    // misses the box if the center is farther away than that; the slight enlargement lets near
    // touches count as hits.
    const double reach = std::abs(way.x) * half.y + std::abs(way.y) * half.x;
    // The comparison is negated, so that an infinite box, which gives NaN, counts as hit.
    return !(std::abs(cross(way, box.center() - a)) > reach * rounding);
}

std::optional<ConstructionLine> construction_line(const Entity& entity) {
    if (!entity.is_construction_line()) return {};
    const Line& line = *entity.as<Line>();
    const bool ray = entity.props.is_true(stored::construction_ray);
    return ConstructionLine{ray ? line.a : midpoint(line.a, line.b), unit_towards(line.a, line.b),
                            ray};
}

std::optional<double> line_length(const Entity& entity) {
    const Line* line = entity.as<Line>();
    if (!line || entity.is_construction_line()) return {};
    return without_rounding_error(distance(line->a, line->b), point_tolerance({line->a, line->b}));
}

Line turned_line(const Entity& entity, double angle) {
    Line line = *entity.as<Line>();
    const P way = at_angle(angle) * distance(line.a, line.b);
    const auto endless = construction_line(entity);
    // A ray or an ordinary line turns about `a`, an endless line about its middle: (0,0) to (4,0)
    // turned by 90° becomes (2,-2) to (2,2).
    if (endless && !endless->ray) line.a = endless->origin - way * 0.5;
    line.b = line.a + way;
    return line;
}

Geom reaching_beyond(const Entity& entity, const BBox& place) {
    const auto endless = construction_line(entity);
    if (!endless || !place.valid()) return entity.geom;
    Line line = *entity.as<Line>();
    double reach = 0;
    for (const P corner : place.corners()) {
        reach = std::max(reach, distance(endless->origin, corner));
    }
    // Lengthens the line by a factor that is a power of two. Multiplying by such a factor causes no
    // rounding errors.
    const double stored = distance(endless->origin, line.b);
    // With a stored length of 10 and a reach of 100, the quotient 20 is rounded up to 32. If the
    // line is already long enough or has no length, it stays as it is.
    const double factor = std::exp2(std::ceil(std::log2(2 * reach / stored)));
    if (!(factor > 1 && reach < 1e12 && stored > 0)) return line;
    line.b = endless->origin + (line.b - endless->origin) * factor;
    if (!endless->ray) line.a = endless->origin + (line.a - endless->origin) * factor;
    return line;
}

std::optional<std::pair<P, P>> clip_construction_line(const Entity& entity, const BBox& box) {
    const auto line = construction_line(entity);
    if (!line) return {};
    // The returned part is long enough to reach beyond the box on both sides, wherever the line
    // crosses the box.
    const double reach = box.width() + box.height() + 1;
    const double middle = dot(line->direction, box.center() - line->origin);
    // The box lies entirely behind the start of the ray.
    if (line->ray && middle + reach < 0) return {};
    const double start = line->ray ? std::max(middle - reach, 0.0) : middle - reach;
    const P from = line->origin + line->direction * start;
    const P to = line->origin + line->direction * (middle + reach);
    if (!segment_hits_box(from, to, box)) return {};
    return {{from, to}};
}

Entity part_of(const Entity& whole, Geom part) {
    Entity made = whole;
    made.geom = std::move(part);
    const auto endless = construction_line(whole);
    if (!endless) return made;
    const Line& uncut = *whole.as<Line>();
    // Compares with the stored ends of the uncut line, because an end that still lies there was
    // not cut and stays endless. For a ray, only `b` is such an end.
    const double tolerance = 1e-9 * distance(uncut.a, uncut.b);
    const auto is_endless = [&](P end) {
        return distance(end, uncut.b) <= tolerance ||
               (!endless->ray && distance(end, uncut.a) <= tolerance);
    };
    Line* line = std::get_if<Line>(&made.geom);
    const bool first = line && is_endless(line->a), last = line && is_endless(line->b);
    if (first && last) return made;
    if (first) std::swap(line->a, line->b);  // a ray has to begin at the end that was cut
    // One endless end leaves a ray. A piece cut at both ends loses both marks, or it would still
    // count as endless.
    if (first || last) {
        made.props.set_flag(stored::construction_ray, true);
    } else {
        for (const std::string_view mark : {stored::construction_ray, std::string_view("inf")})
            made.props.erase(mark);
    }
    return made;
}

}  // namespace quv::geom
