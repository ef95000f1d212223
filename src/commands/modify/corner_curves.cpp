#include <algorithm>

#include "commands/modify/corners.h"
#include "model/geometry/geom.h"

// Calculates a fillet between two objects if at least one of them is an arc or a circle.
//
// The centre of the new arc must lie at the distance r, the radius of the fillet, from both
// objects. All points at this distance from a line form two parallel lines. All points at this
// distance from a circle of radius R form two circles with the radii R + r and |R - r|. The
// possible centres are the points where such a curve of one object crosses such a curve of the
// other object.
//
// An example with r = 1: a line on the x axis, and a circle of radius 2 around 0,0. The centre lies
// at y = 1 or y = -1, and on a circle of radius 3 or 1. One of the possible centres is 2.83,1.
//
// Several fillets may be possible. The best one has the smallest sum of three lengths: the
// distances from the two picked points to the points where the fillet touches the objects, and the
// length by which arcs have to become longer. Lines may become longer at no cost. So a line is
// readily lengthened to reach a corner, but an arc rarely.
namespace quv::commands {
namespace {

/// A line or circle on which the centre of the fillet may lie. All its points are one fillet radius
/// away from one of the two objects.
struct CenterCurve {
    std::optional<Line> line;  // absent if this curve is a circle
    P center;
    double radius = 0;
    /// Radius of the object, if that is an arc or circle. The radius is negative if the fillet
    /// surrounds the object and touches its far side.
    double touching_radius = 0;

    /// Returns the point where a fillet around the centre `from` touches the object.
    P touch(P from, const Geom& object) const {
        if (const Line* straight = std::get_if<Line>(&object)) {
            const P way = unit_towards(straight->a, straight->b);
            return straight->a + way * dot(from - straight->a, way);
        }
        return center + unit_towards(center, from) * touching_radius;
    }
};

std::vector<CenterCurve> center_curves(const Geom& object, double distance) {
    if (const Line* line = std::get_if<Line>(&object)) {
        if (distance == 0) return {{.line = *line}};
        const P aside = left_of(unit_towards(line->a, line->b)) * distance;
        return {{.line = Line{line->a + aside, line->b + aside}},
                {.line = Line{line->a - aside, line->b - aside}}};
    }
    const Arc* arc = std::get_if<Arc>(&object);
    const Circle circle = arc ? Circle{arc->c, arc->r} : std::get<Circle>(object);
    std::vector<CenterCurve> curves{{{}, circle.c, circle.r + distance, circle.r}};
    if (distance == 0) return curves;
    const double inside = circle.r - distance;
    if (inside > 1e-9) curves.push_back({{}, circle.c, inside, circle.r});
    if (inside < -1e-9) curves.push_back({{}, circle.c, -inside, -circle.r});
    return curves;
}

std::vector<P> crossings(const CenterCurve& one, const CenterCurve& other) {
    if (one.line && other.line) {
        const auto point = geom::crossing(*one.line, *other.line);
        return point ? std::vector{*point} : std::vector<P>{};
    }
    if (!one.line && !other.line) {
        return geom::circle_circle_points(one.center, one.radius, other.center, other.radius);
    }
    const Line& line = one.line ? *one.line : *other.line;
    const CenterCurve& circle = one.line ? other : one;
    std::vector<P> points;
    for (const double t : geom::line_circle_params(line.a, line.b, circle.center, circle.radius)) {
        points.push_back(line.a + (line.b - line.a) * t);
    }
    return points;
}

/// The location of a point on the circle of an arc. `way` is the angle from the start of the arc to
/// the point, and `sweep` is the angle of the whole arc.
struct PlaceOnArc {
    double sweep, way;
    PlaceOnArc(const Arc& arc, double angle)
        : sweep(sweep_between(arc.a1, arc.a2)), way(full_turn_remainder(angle - arc.a1)) {
        if (2 * pi - way < 1e-9) way = 0;
    }
    bool on_arc() const { return way <= sweep + 1e-9; }
    /// Whether the end of the arc is nearer to the point than the start of the arc. This only makes
    /// sense for a point that is not on the arc.
    bool past_end() const { return way < (sweep + 2 * pi) / 2; }
};

/// Returns the part of an object that leads into the fillet without a kink. The fillet begins at
/// `touch` in the direction `ahead`. An arc that ends before `touch` is lengthened, but only at the
/// end that is nearer to `touch`. Returns nothing if no part leads into the fillet.
std::optional<Geom> smooth_piece(const Geom& object, P touch, P ahead) {
    if (const Line* line = std::get_if<Line>(&object)) {
        const P way = line->b - line->a;
        const bool from_start = dot(way, ahead) > 0;
        const P end = from_start ? line->a : line->b;
        const double room = dot(touch - end, way) * (from_start ? 1 : -1);
        if (!(room > 1e-9 * length(way))) return {};
        return Line{end, touch};
    }
    const Arc* arc = std::get_if<Arc>(&object);
    if (!arc) return object;  // a circle stays whole
    const double angle = direction(touch - arc->c);
    const bool from_start = dot(left_of(at_angle(angle)), ahead) > 0;
    const PlaceOnArc place(*arc, angle);
    const double room = from_start ? place.way : place.sweep - place.way;
    if (place.on_arc() ? !(room > 1e-9) : from_start != place.past_end()) return {};
    return from_start ? Arc{arc->c, arc->r, arc->a1, angle} : Arc{arc->c, arc->r, angle, arc->a2};
}

/// Returns the part of an object that stays at a sharp corner, which is a fillet with radius 0.
/// This is the part on the side where the user has picked the object. An arc that ends before the
/// corner is lengthened at its nearer end.
std::optional<Geom> sharp_piece(const PickedShape& object, P corner) {
    if (const Line* line = std::get_if<Line>(&object.geom))
        return line_at_pick(*line, corner, object.at);
    const Arc* arc = std::get_if<Arc>(&object.geom);
    if (!arc) return object.geom;
    const double angle = direction(corner - arc->c);
    const PlaceOnArc place(*arc, angle);
    bool from_start = place.past_end();
    if (place.on_arc()) {
        if (place.way < 1e-9 || place.sweep - place.way < 1e-9) return object.geom;
        const PlaceOnArc pick(*arc, direction(object.at - arc->c));
        from_start = pick.way < place.way || !pick.past_end();
    }
    return from_start ? Arc{arc->c, arc->r, arc->a1, angle} : Arc{arc->c, arc->r, angle, arc->a2};
}

/// A possible fillet between the two picked objects.
struct Candidate {
    P from, to;  // points where the fillet touches the objects
    Corner corner;
};

/// Adds the possible fillets around `center` to the list `found`. They touch the objects at `from`
/// and `to`. The shorter arc between these points is the fillet. If both arcs are half circles,
/// each of them is a possible fillet.
void add_corners(const PickedShape& first, const PickedShape& second, P center, double radius,
                 P from, P to, std::vector<Candidate>& found) {
    if (distance(from, to) < 1e-9) return;
    const P out = from - center, back = to - center;
    const double aside = cross(out, back) / radius;
    const bool is_half = dot(out, back) < 0 && std::abs(aside) <= geom::point_tolerance({from, to});
    for (const double turn : {1, -1}) {
        if (!is_half && (aside < 0) != (turn < 0)) continue;
        const auto [start, end] = turn < 0 ? std::pair(back, out) : std::pair(out, back);
        Corner corner{smooth_piece(first.geom, from, left_of(out) * turn),
                      smooth_piece(second.geom, to, left_of(back) * -turn),
                      Arc{center, radius, direction(start), direction(end)}};
        if (corner.first && corner.second) found.push_back({from, to, std::move(corner)});
    }
}

std::vector<Candidate> candidates(const PickedShape& first, const PickedShape& second,
                                  double radius) {
    std::vector<Candidate> found;
    for (const CenterCurve& one : center_curves(first.geom, radius)) {
        for (const CenterCurve& other : center_curves(second.geom, radius)) {
            for (const P center : crossings(one, other)) {
                if (radius == 0) {
                    const Corner sharp{sharp_piece(first, center), sharp_piece(second, center), {}};
                    found.push_back({center, center, sharp});
                } else {
                    add_corners(first, second, center, radius, one.touch(center, first.geom),
                                other.touch(center, second.geom), found);
                }
            }
        }
    }
    return found;
}

/// Whether a fillet keeps the side of an object on which the user has clicked. `piece` is the part
/// of the object that the fillet keeps. It ends at the point `touch`, where the arc of the fillet
/// begins. `met` has the points where the two objects cross.
///
/// Users often click near the corner, on the short part of the object between `touch` and the next
/// crossing. The fillet cuts off this part, but a click on it counts as a click on `piece`.
bool keeps_side(const PickedShape& object, const Geom& piece, P touch, std::span<const P> met) {
    if (std::holds_alternative<Circle>(piece)) return true;
    const Arc* arc = std::get_if<Arc>(&piece);
    if (arc && PlaceOnArc(*arc, direction(object.at - arc->c)).on_arc()) return true;
    // Returns how far a point of the object lies beyond the end of `piece`, which is `touch`. The
    // distance is measured along the object: for an arc, it is the length of an arc.
    const auto way_to = [&](P place) {
        if (const Line* line = std::get_if<Line>(&piece)) {
            return dot(place - touch, unit_towards(line->a, line->b));
        }
        const double turn = direction(place - arc->c) - direction(touch - arc->c);
        const bool from_start = arc->a1 == std::get<Arc>(object.geom).a1;
        return full_turn_remainder(from_start ? turn : -turn) * arc->r;
    };
    double next = 0;
    for (const P place : met) {
        const double way = way_to(place);
        if (way > 0 && (next == 0 || way < next)) next = way;
    }
    return way_to(object.at) <= next + geom::point_tolerance({touch});
}

/// Returns the length by which an arc becomes longer. Returns 0 for other objects.
double growth(const Geom& before, const std::optional<Geom>& after) {
    const Arc* arc = std::get_if<Arc>(&before);
    if (!arc) return 0;
    const Arc& changed = std::get<Arc>(*after);
    const double more = sweep_between(changed.a1, changed.a2) - sweep_between(arc->a1, arc->a2);
    return std::max(more, 0.0) * arc->r;
}

}  // namespace

Result<Corner> corner_of_curves(const PickedShape& first, const PickedShape& second,
                                double radius) {
    const auto met =
        crossings(center_curves(first.geom, 0).front(), center_curves(second.geom, 0).front());
    // If the objects cross at two points, these points divide the objects into sides, and the
    // fillet must keep the sides that the user has clicked. Otherwise any side is right.
    const bool has_sides = radius > 0 && met.size() == 2;
    std::optional<Corner> best;
    double shortest = std::numeric_limits<double>::infinity();
    int most_kept = 0;
    for (const auto& [from, to, corner] : candidates(first, second, radius)) {
        const int kept = radius == 0 ? 0
                                     : keeps_side(first, *corner.first, from, met) +
                                           keeps_side(second, *corner.second, to, met);
        if (has_sides && kept < 2) continue;
        const double way = distance(from, first.at) + distance(to, second.at) +
                           growth(first.geom, corner.first) + growth(second.geom, corner.second);
        // If two fillets are equally near to the picked points, the better one keeps more of the
        // clicked sides.
        const double tolerance = geom::point_tolerance({from, to});
        if (way > shortest + tolerance || (way >= shortest - tolerance && kept <= most_kept))
            continue;
        shortest = way;
        most_kept = kept;
        best = corner;
    }
    if (best) return *best;
    return Failure{radius > 0 ? "No fillet of that radius fits between those objects."
                              : "Those objects do not meet."};
}

}  // namespace quv::commands
