#include "commands/modify/corners.h"

#include <algorithm>

#include "commands/modify/end_points.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// The part of a line that remains after a fillet or chamfer: from the corner to the end on the
/// side where the user has picked the line.
struct Kept {
    P way;  // unit vector from the corner to `end`
    P end;
    double room(P corner) const { return dot(end - corner, way); }
};

Kept kept_along(const Line& line, P corner, P way) {
    const bool first = dot(line.a - corner, way) >= dot(line.b - corner, way);
    return {way, first ? line.a : line.b};
}

Kept kept_at_pick(const Line& line, P corner, P pick) {
    const P along = line.b - line.a;
    const double t = dot(pick - line.a, along) / std::max(dot(along, along), 1e-300);
    P towards = line.a + along * t;
    if (distance(towards, corner) < 1e-12) {
        const bool first = distance(line.a, corner) > distance(line.b, corner);
        towards = first ? line.a : line.b;
    }
    // Takes the direction from the line itself. The direction from the corner to the picked point
    // would have large rounding errors if the two points are very close.
    const P way = unit_towards(line.a, line.b);
    return kept_along(line, corner, dot(towards - corner, way) < 0 ? way * -1 : way);
}

std::optional<Geom> line_unless_tiny(P from, P to) {
    if (geom::is_one_place(from, to)) return {};
    return Line{from, to};
}

/// Returns the message for two lines without a corner: that they are parallel, or in line with each
/// other. Measures the distance between the lines to find out. A calculated crossing would prove
/// nothing, because parallel lines may seem to cross far away after rounding errors.
Failure no_corner(const Line& line1, const Line& line2) {
    const double apart = std::abs(cross(unit_towards(line1.a, line1.b), line2.a - line1.a));
    return Failure{apart > touching_distance(line2.a) ? "Those lines are parallel."
                                                      : "Those lines are in line with each other."};
}

/// Returns the shorter of the two arcs between the points `from` and `to` of a circle.
Arc shorter_arc(P center, double radius, P from, P to) {
    if (cross(from - center, to - center) < 0) std::swap(from, to);
    return {center, radius, direction(from - center), direction(to - center)};
}

/// Returns the distance from a corner to the points where an arc of radius 1 touches the two lines.
/// `u1` and `u2` are unit vectors from the corner along the lines.
double touching_length(P u1, P u2) { return (1 + dot(u1, u2)) / std::abs(cross(u1, u2)); }

}  // namespace

std::optional<Geom> line_at_pick(const Line& line, P corner, P pick) {
    return line_unless_tiny(kept_at_pick(line, corner, pick).end, corner);
}

BBox place_of_corner(const Geom& first, const Geom& second, const CornerShape& shape) {
    const Line *line1 = std::get_if<Line>(&first), *line2 = std::get_if<Line>(&second);
    const Fillet* fillet = std::get_if<Fillet>(&shape);
    const double radius = fillet ? fillet->radius : 0;
    if (!line1 || !line2) {
        const PathSeg curve = path::from_geom(line1 ? second : first)->segs.front();
        return BBox{curve.c, curve.c}.grown(curve.r + 2 * radius);
    }
    const auto corner = geom::crossing(*line1, *line2);
    if (!corner) return {};
    const P u1 = unit_towards(line1->a, line1->b), u2 = unit_towards(line2->a, line2->b);
    const Chamfer cut = fillet ? Chamfer{} : std::get<Chamfer>(shape);
    return BBox{*corner, *corner}.grown(std::max(
        {cut.a, cut.b, radius * touching_length(u1, u2), radius * touching_length(u1, u2 * -1)}));
}

Result<Corner> corner_of_lines(const PickedShape& first, const PickedShape& second,
                               const CornerShape& shape) {
    const Line* line1 = std::get_if<Line>(&first.geom);
    const Line* line2 = std::get_if<Line>(&second.geom);
    if (!line1 || !line2) return Failure{"Pick a line. For polylines use the Polyline option."};
    const auto corner = geom::crossing(*line1, *line2);
    if (!corner) return no_corner(*line1, *line2);
    const Kept kept1 = kept_at_pick(*line1, *corner, first.at);
    const Kept kept2 = kept_at_pick(*line2, *corner, second.at);
    const double turn = cross(kept1.way, kept2.way);
    if (std::abs(turn) < 1e-9) return no_corner(*line1, *line2);

    const Chamfer* chamfer = std::get_if<Chamfer>(&shape);
    const double radius = chamfer ? 0 : std::get<Fillet>(shape).radius;
    const double cut1 = chamfer ? chamfer->a : radius * touching_length(kept1.way, kept2.way);
    const double cut2 = chamfer ? chamfer->b : cut1;
    const double tolerance = geom::point_tolerance({*corner, kept1.end, kept2.end});
    if (cut1 > kept1.room(*corner) + tolerance || cut2 > kept2.room(*corner) + tolerance) {
        return Failure{chamfer ? "The chamfer distances are too big for those lines."
                               : "The radius is too big for those lines."};
    }
    const P from = *corner + kept1.way * cut1, to = *corner + kept2.way * cut2;
    Corner result{line_unless_tiny(kept1.end, from), line_unless_tiny(kept2.end, to), {}};
    if (chamfer && (cut1 > 0 || cut2 > 0)) result.between = Line{from, to};
    if (radius > 0) {
        const P aside = left_of(kept1.way) * (turn < 0 ? -radius : radius);
        result.between = shorter_arc(from + aside, radius, from, to);
    }
    return result;
}

namespace {

/// A vertex of a polyline between two straight segments of different directions.
struct StraightCorner {
    P at;
    P in, out;  // unit vectors from this vertex to the previous and the next one
    double room_in, room_out;
};

std::optional<StraightCorner> straight_corner(const Pline& pline, std::size_t i) {
    const std::size_t n = pline.pts.size(), before = (i + n - 1) % n, after = (i + 1) % n;
    if (!pline.closed && (i == 0 || i + 1 == n)) return {};
    if (pline.bulge(before) != 0 || pline.bulge(i) != 0) return {};
    const P at = pline.pts[i], in = unit_towards(at, pline.pts[before]),
            out = unit_towards(at, pline.pts[after]);
    const double angle = std::atan2(std::abs(cross(in, out)), dot(in, out));
    if (!(angle > 1e-6 && angle < pi - 1e-6)) return {};
    return StraightCorner{at, in, out, distance(at, pline.pts[before]),
                          distance(at, pline.pts[after])};
}

Chamfer cut_at(const StraightCorner& corner, const CornerShape& shape) {
    if (const Chamfer* chamfer = std::get_if<Chamfer>(&shape)) return *chamfer;
    const double touching = std::get<Fillet>(shape).radius * touching_length(corner.in, corner.out);
    return {touching, touching};
}

}  // namespace

PolylineCorners corners_of_polyline(const Pline& with_doubles, const CornerShape& shape) {
    const Pline pline = geom::without_doubles(with_doubles);
    const std::size_t n = pline.pts.size();
    std::vector<std::optional<StraightCorner>> corners;
    for (std::size_t i = 0; i < n; ++i) corners.push_back(straight_corner(pline, i));

    PolylineCorners result;
    std::vector<P> points;
    std::vector<double> bulges;
    for (std::size_t i = 0; i < n; ++i) {
        const auto& corner = corners[i];
        const Chamfer cut = corner ? cut_at(*corner, shape) : Chamfer{};
        // If a segment has corners at both ends, each corner may cut off up to half of the segment.
        // If it has only one corner, the whole segment may be cut off.
        const auto fits = [&](double length, double room, std::size_t neighbour) {
            const double tolerance = geom::point_tolerance({corner->at}) / 2;
            return length <= room / (corners[neighbour] ? 2 : 1) + tolerance;
        };
        const bool wanted = std::max(cut.a, cut.b) > 1e-12;
        if (!wanted || !fits(cut.a, corner->room_in, (i + n - 1) % n) ||
            !fits(cut.b, corner->room_out, (i + 1) % n)) {
            points.push_back(pline.pts[i]);
            bulges.push_back(pline.bulge(i));
            result.without_room += wanted;
            continue;
        }
        const double turn =
            std::atan2(cross(corner->out, corner->in), -dot(corner->in, corner->out));
        points.insert(points.end(),
                      {corner->at + corner->in * cut.a, corner->at + corner->out * cut.b});
        bulges.insert(bulges.end(),
                      {std::holds_alternative<Fillet>(shape) ? std::tan(turn / 4) : 0, 0});
        ++result.count;
    }
    if (std::ranges::all_of(bulges, [](double b) { return b == 0; })) bulges.clear();
    // If the cuts at two neighbouring corners use up the segment between them, its end points
    // coincide, and one of them is removed.
    result.shape = geom::without_doubles({points, bulges, pline.closed});
    return result;
}

}  // namespace quv::commands
