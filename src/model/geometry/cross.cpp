#include <array>

#include "model/geometry/geom.h"

namespace quv::geom {

std::vector<double> line_circle_params(P a, P b, P center, double r) {
    const P way = b - a, from = a - center;
    const double square = dot(way, way);
    if (!(square >= 1e-24)) return {};
    const double linear = 2 * dot(way, from);
    const double discriminant = linear * linear - 4 * square * (dot(from, from) - r * r);
    if (!(discriminant >= -1e-12 * square * std::max(r, 1.0))) return {};
    const double root = std::sqrt(std::max(discriminant, 0.0));
    if (root < 1e-12) return {-linear / (2 * square)};
    return {(-linear - root) / (2 * square), (-linear + root) / (2 * square)};
}

std::vector<P> circle_circle_points(P c1, double r1, P c2, double r2) {
    const double gap = distance(c1, c2);
    if (!(gap >= 1e-12) || gap > r1 + r2 + 1e-9 || gap < std::abs(r1 - r2) - 1e-9) return {};
    const P way = (c2 - c1) * (1 / gap);
    const double along = (gap * gap + r1 * r1 - r2 * r2) / (2 * gap);
    const double aside = std::sqrt(std::max(r1 * r1 - along * along, 0.0));
    const P foot = c1 + way * along;
    if (aside < 1e-12) return {foot};
    return {foot + left_of(way) * aside, foot - left_of(way) * aside};
}

double distance_to_segment(P point, P a, P b) {
    const P way = b - a;
    const double square = dot(way, way);
    const double share = square > 0 ? std::clamp(dot(point - a, way) / square, 0.0, 1.0) : 0;
    return distance(point, a + way * share);
}

bool segment_hits_box(P a, P b, const BBox& box) {
    if (box.contains(a) || box.contains(b)) return true;
    const std::array<P, 4> corners = box.corners();
    const auto on_segment = [](double t) { return t >= -1e-9 && t <= 1 + 1e-9; };
    for (std::size_t i = 0; i < 4; ++i) {
        const P edge = corners[(i + 1) % 4] - corners[i], way = b - a, gap = corners[i] - a;
        const double turn = cross(way, edge);
        if (std::abs(turn) < 1e-14) continue;
        if (on_segment(cross(gap, edge) / turn) && on_segment(cross(gap, way) / turn)) return true;
    }
    return false;
}

std::optional<ConstructionLine> construction_line(const Entity& entity) {
    if (!entity.is_construction_line()) return {};
    const Line& line = *entity.as<Line>();
    const bool ray = entity.props.is_true("constructionRay");
    return ConstructionLine{ray ? line.a : midpoint(line.a, line.b), unit_towards(line.a, line.b),
                            ray};
}

std::optional<std::pair<P, P>> clip_construction_line(const Entity& entity, const BBox& box) {
    const auto line = construction_line(entity);
    if (!line) return {};
    // Past the box on both sides, wherever the line crosses it.
    const double reach = box.width() + box.height() + 1;
    const double middle = dot(line->direction, box.center() - line->origin);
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
    const double near = 1e-9 * distance(uncut.a, uncut.b);
    const auto is_endless = [&](P end) {
        return distance(end, uncut.b) <= near || (!endless->ray && distance(end, uncut.a) <= near);
    };
    Line* line = std::get_if<Line>(&made.geom);
    const bool first = line && is_endless(line->a), last = line && is_endless(line->b);
    if (first && last) return made;
    if (first) std::swap(line->a, line->b);  // a ray starts at its end
    if (first || last) {
        made.props.set_flag("constructionRay", true);
    } else {
        for (const char* mark : {"constructionRay", "inf"}) made.props.erase(mark);
    }
    return made;
}

}  // namespace quv::geom
