#include <algorithm>

#include "commands/modify/corners.h"
#include "model/geometry/geom.h"

// Fillets where an arc or a circle takes part. The centre of the new arc lies on a
// curve beside each of the two objects; every place where two such curves cross is
// a candidate, and the one that touches the objects nearest to the picks wins. What
// an arc would have to grow counts as further away: lines are readily lengthened to
// a corner, arcs only where there is no other.
namespace quv::commands {
namespace {

/// A curve beside an object, and where an arc around one of its points touches.
struct Beside {
    std::optional<Line> line;  // else a circle
    P center;
    double radius = 0;
    /// Of the object itself; negative when the new arc goes around it.
    double touching_radius = 0;

    P touch(P from, const Geom& object) const {
        if (const Line* straight = std::get_if<Line>(&object)) {
            const P way = unit_towards(straight->a, straight->b);
            return straight->a + way * dot(from - straight->a, way);
        }
        return center + unit_towards(center, from) * touching_radius;
    }
};

std::vector<Beside> curves_beside(const Geom& object, double distance) {
    if (const Line* line = std::get_if<Line>(&object)) {
        if (distance == 0) return {{.line = *line}};
        const P aside = left_of(unit_towards(line->a, line->b)) * distance;
        return {{.line = Line{line->a + aside, line->b + aside}},
                {.line = Line{line->a - aside, line->b - aside}}};
    }
    const Arc* arc = std::get_if<Arc>(&object);
    const Circle circle = arc ? Circle{arc->c, arc->r} : std::get<Circle>(object);
    std::vector<Beside> curves{{{}, circle.c, circle.r + distance, circle.r}};
    if (distance == 0) return curves;
    const double inside = circle.r - distance;
    if (inside > 1e-9) curves.push_back({{}, circle.c, inside, circle.r});
    if (inside < -1e-9) curves.push_back({{}, circle.c, -inside, -circle.r});
    return curves;
}

std::vector<P> crossings(const Beside& one, const Beside& other) {
    if (one.line && other.line) {
        const auto point = geom::crossing(*one.line, *other.line);
        return point ? std::vector{*point} : std::vector<P>{};
    }
    if (!one.line && !other.line) {
        return geom::circle_circle_points(one.center, one.radius, other.center, other.radius);
    }
    const Line& line = one.line ? *one.line : *other.line;
    const Beside& circle = one.line ? other : one;
    std::vector<P> points;
    for (const double t : geom::line_circle_params(line.a, line.b, circle.center, circle.radius)) {
        points.push_back(line.a + (line.b - line.a) * t);
    }
    return points;
}

/// A place on the circle of an arc, seen from the arc's start.
struct PlaceOnArc {
    double sweep, way;
    PlaceOnArc(const Arc& arc, double angle)
        : sweep(sweep_between(arc.a1, arc.a2)), way(full_turn_remainder(angle - arc.a1)) {
        if (2 * pi - way < 1e-9) way = 0;
    }
    bool on_arc() const { return way <= sweep + 1e-9; }
    /// Beside the arc: whether its end is nearer than its start.
    bool past_end() const { return way < (sweep + 2 * pi) / 2; }
};

/// What an object keeps so that an arc which leaves it at `touch` in the direction
/// `ahead` goes on smoothly. An arc that ends before is lengthened at the end that
/// this names, unless that would be the long way round.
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
    if (!arc) return object;  // circles stay whole
    const double angle = direction(touch - arc->c);
    const bool from_start = dot(left_of(at_angle(angle)), ahead) > 0;
    const PlaceOnArc place(*arc, angle);
    const double room = from_start ? place.way : place.sweep - place.way;
    if (place.on_arc() ? !(room > 1e-9) : from_start != place.past_end()) return {};
    return from_start ? Arc{arc->c, arc->r, arc->a1, angle} : Arc{arc->c, arc->r, angle, arc->a2};
}

/// What an object keeps at a sharp corner: the side of the pick. An arc that ends
/// before the corner is lengthened at its nearer end.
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

/// What may be made of the objects around one centre.
struct Candidate {
    P from, to;  // where the new arc touches them
    Corner corner;
};

/// The new arc takes the shorter way round. Both are equally long when it is a half circle.
void add_corners(const PickedShape& first, const PickedShape& second, P center, double radius,
                 P from, P to, std::vector<Candidate>& found) {
    if (distance(from, to) < 1e-9) return;
    const P out = from - center, back = to - center;
    const double aside = cross(out, back) / radius;
    const bool is_half = dot(out, back) < 0 && std::abs(aside) <= geom::closeness({from, to});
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
    for (const Beside& one : curves_beside(first.geom, radius)) {
        for (const Beside& other : curves_beside(second.geom, radius)) {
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

/// Whether the clicked side of an object stays: the click lies on what remains, or between
/// there and the crossing that is rounded off, since one clicks near corners.
bool keeps_side(const PickedShape& object, const Geom& piece, P touch, std::span<const P> met) {
    if (std::holds_alternative<Circle>(piece)) return true;
    const Arc* arc = std::get_if<Arc>(&piece);
    if (arc && PlaceOnArc(*arc, direction(object.at - arc->c)).on_arc()) return true;
    // How far a place lies beyond the touch, going on from what remains.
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
    return way_to(object.at) <= next + geom::closeness({touch});
}

/// How much of its circle an arc takes in addition.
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
        crossings(curves_beside(first.geom, 0).front(), curves_beside(second.geom, 0).front());
    // Without a crossing, however long they are, no side is the wrong one.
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
        // Of equally near ones that on which the clicks remain.
        const double near = geom::closeness({from, to});
        if (way > shortest + near || (way >= shortest - near && kept <= most_kept)) continue;
        shortest = way;
        most_kept = kept;
        best = corner;
    }
    if (best) return *best;
    return Failure{radius > 0 ? "No fillet of that radius fits between those objects."
                              : "Those objects do not meet."};
}

}  // namespace quv::commands
