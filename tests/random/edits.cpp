#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <limits>

#include "outlines.h"

// Edits random objects with a random command, near the origin and in survey coordinates, and checks
// each result by simple measurements: what is left of an object lies on the old object, new ends
// lie on edges, lengths add up, and Undo brings everything back.
//
//     random_edits [COUNT [SEED]]
namespace quv::random_edits {
namespace {

/// How far two segments must diverge on both sides of a crossing, so that the test counts the
/// crossing. At flatter crossings, a command may or may not cut.
constexpr double margin = 1e-4;

Segments joined(const std::vector<Segments>& pieces) {
    Segments all;
    for (const Segments& piece : pieces) all.insert(all.end(), piece.begin(), piece.end());
    return all;
}

/// Adds a line or a circle that touches a circle from outside. Returns the point where they touch.
P add_touching(RandomEdit& t, const Circle& circle) {
    const double angle = t.between(0, 2 * pi), other = t.between(1, 20);
    const P out = at_angle(angle), touch = circle.c + out * circle.r;
    if (t.below(2) == 0) {
        t.add(Circle{touch + out * other, other});
    } else {
        t.add(Line{touch - left_of(out) * (t.below(2) * other), touch + left_of(out) * other});
    }
    return touch;
}

/// Whether an object passes through a point more than once. Two successive segments that share a
/// corner count as one pass.
bool meets_itself(const Segments& segments, P place, double near) {
    const auto passes = [&](const PathSeg& segment) {
        return distance_to({segment}, place) <= near;
    };
    const auto starts = [&](const PathSeg& segment) {
        return distance(segment.first(), place) <= near;
    };
    return std::ranges::count_if(segments, passes) >
           (std::ranges::any_of(segments, starts) ? 2 : 1);
}

/// Trims an object with a click at `pick` and checks what is left. `touches` are the points where
/// cutting edges touch the object without crossing it.
void trim_at(RandomEdit& t, EntityIndex object, P pick, const std::vector<P>& touches) {
    const Segments before = t.segments(object), edges = t.others(object);
    // Skips a click on a cutting edge or on two segments: TRIM may choose either of them there.
    const auto passes = [&](const PathSeg& segment) { return distance_to({segment}, pick) < 0.01; };
    if (distance_to(edges, pick) < 0.01 || std::ranges::count_if(before, passes) > 1) return;
    const Pline* pline = t.entity(object)->as<Pline>();
    const bool closed = t.entity(object)->as<Circle>() || (pline && pline->closed);
    std::vector<P> cuts = crossings(before, edges, margin);
    cuts.insert(cuts.end(), touches.begin(), touches.end());
    const std::vector<P> own = crossings(before, before, margin);
    cuts.insert(cuts.end(), own.begin(), own.end());

    const std::string answer = t.run("TRIM", {PickedObject{object, pick}});
    if (answer.starts_with("A closed shape")) {
        // Edges that cross the closed shape at the same point count as a single cut, which isn't
        // enough to trim the shape.
        const auto elsewhere = [&](P cut) { return distance(cut, cuts.front()) > t.tolerance(); };
        return t.expect(own.empty() && std::ranges::none_of(cuts, elsewhere),
                        "a shape with two cuts is not trimmed");
    }
    const std::vector<Segments> pieces = t.pieces_of(object);
    const Segments left = joined(pieces);
    t.expect_on(left, before, "what is left is somewhere else");
    t.expect(distance_to(left, pick) > 0, "the picked piece is still there");
    for (const P cut : cuts) {
        t.expect(distance_to(left, cut) <= t.tolerance(), "more is gone than up to the next edge");
    }
    for (const Segments& piece : pieces) {
        t.expect(length_of(piece) > t.tolerance() / 10, "a speck is left");
        for (const P end : {piece.front().first(), piece.back().last()}) {
            const bool old = !closed && (distance(end, before.front().first()) <= t.tolerance() ||
                                         distance(end, before.back().last()) <= t.tolerance());
            t.expect(old || distance_to(edges, end) <= t.tolerance() ||
                         meets_itself(before, end, t.tolerance()),
                     "a new end lies on no edge");
        }
    }
}

void trim(RandomEdit& t) {
    const EntityIndex object = t.add(t.any_path());
    for (std::size_t i = t.below(4) + 1; i > 0; --i) t.add(t.any_curve());
    std::vector<P> touches;
    if (const Circle* circle = t.entity(object)->as<Circle>()) {
        const Circle wheel = *circle;
        for (std::size_t i = t.below(3); i > 0; --i) touches.push_back(add_touching(t, wheel));
    }
    trim_at(t, object, t.somewhere_on(t.segments(object)), touches);
}

/// Whether the ends of an arc are so close together that a polyline can't store the arc exactly
/// enough. A polyline stores only the ends and the bulge. If rounding moves one end, the arc turns
/// around the other end, and its far side moves by 2r/gap times the rounding error.
bool nearly_closed(const RandomEdit& t, const PathSeg& arc) {
    const double rounding =
        std::numeric_limits<double>::epsilon() * std::max(std::abs(arc.c.x), std::abs(arc.c.y));
    return 2 * arc.r * rounding > distance(arc.first(), arc.last()) * t.tolerance();
}

void extend(RandomEdit& t) {
    const EntityIndex object = t.add(t.open_path());
    for (std::size_t i = t.below(4) + 1; i > 0; --i) t.add(t.any_curve());
    const Segments before = t.segments(object);
    const bool at_start = t.below(2) == 0;
    // An object that is extended also stops at its own segments, except the one that gets longer.
    Segments edges = t.others(object);
    edges.insert(edges.end(), before.begin() + at_start, before.end() - !at_start);
    const PathSeg last = at_start ? path::reversed_segments(before).back() : before.back();
    const std::string answer =
        t.run("EXTEND", {PickedObject{object, last.at(before.size() > 1 ? 0.5 : 0.9)}});

    PathSeg added = PathSeg::line(last.b, last.b + (last.b - last.a) * (1000 / last.length()));
    if (last.arc) {
        const double rest = std::copysign(2 * pi, last.sweep) - last.sweep;
        added = PathSeg::around(last.c, last.r, last.start + last.sweep, rest);
    }
    if (answer.starts_with("Nothing is in the way")) {
        return t.expect(crossings({added}, edges, margin).empty(), "an edge is passed over");
    }
    const Segments after = t.segments(object);
    const PathSeg& longer = at_start ? after.front() : after.back();
    const P end = at_start ? longer.first() : longer.last();
    t.expect(distance_to(edges, end) <= t.tolerance(), "the new end lies on no edge");
    if (last.arc && t.entity(object)->as<Pline>() && nearly_closed(t, longer)) return;
    t.expect_on(before, after, "what was there has moved");
    if (last.arc) {
        const double turn = direction(end - last.c) - added.start;
        added.sweep = std::copysign(full_turn_remainder(last.sweep < 0 ? -turn : turn), last.sweep);
    } else {
        added.b = end;
    }
    t.expect_on({added}, after, "the new piece bends");
    t.expect(crossings({added}, edges, margin).empty(), "a nearer edge is passed over");
    // After EXTEND, the object ends exactly on an edge. So TRIM must find a cut there in the edge,
    // but none in the object. One of the two is trimmed to check this.
    if (t.below(2) == 0) return trim_at(t, object, t.somewhere_on(before), {});
    for (EntityIndex edge = 1; edge < t.count(); ++edge) {
        const Segments course = t.segments(edge);
        if (distance_to(course, end) > t.tolerance() || !path::from_entity(*t.entity(edge)))
            continue;
        return trim_at(t, edge, t.somewhere_on(course), {end});
    }
}

/// Returns the length of a path from its start to the point that is nearest to `place`.
double way_to(const Segments& segments, P place) {
    double way = 0, nearest = 1e9, found = 0;
    for (const PathSeg& segment : segments) {
        const double away = distance_to({segment}, place);
        if (away < nearest) {
            nearest = away;
            const double turn = direction(place - segment.c) - segment.start;
            found = way + (segment.arc
                               ? full_turn_remainder(segment.sweep < 0 ? -turn : turn) * segment.r
                               : distance(segment.a, place));
        }
        way += length_of({segment});
    }
    return found;
}

void break_between(RandomEdit& t) {
    const EntityIndex object = t.add(t.any_path());
    const Segments before = t.segments(object);
    const Pline* pline = t.entity(object)->as<Pline>();
    const bool closed = t.entity(object)->as<Circle>() || (pline && pline->closed);
    const P first = t.somewhere_on(before), second = t.somewhere_on(before);
    t.run("BREAK", {PickedObject{object, first}, second});
    const Segments left = joined(t.pieces_of(object));
    double gap = way_to(before, second) - way_to(before, first);
    const double whole = length_of(before);
    if (closed && gap < 0) gap += whole;
    t.expect_on(left, before, "what is left is somewhere else");
    t.expect_equal(length_of(left), whole - std::abs(gap), "the length that is left");
}

void break_and_join(RandomEdit& t) {
    const EntityIndex object = t.add(t.open_path());
    const Segments before = t.segments(object);
    const P place = t.somewhere_on(before);
    t.run("BREAKATPOINT", {PickedObject{object, place}, place});
    t.expect(t.pieces_of(object).size() == 2, "there are not two pieces");
    t.run("JOIN", {Picks{0, 1}});
    const std::vector<Segments> pieces = t.pieces_of(object);
    t.expect(pieces.size() == 1, "the pieces are not joined");
    t.expect_on(joined(pieces), before, "the joined object is somewhere else");
    t.expect_equal(length_of(joined(pieces)), length_of(before), "the joined length");
}

void lengthen(RandomEdit& t) {
    const EntityIndex object = t.add(t.open_path());
    const Segments before = t.segments(object);
    const double whole = length_of(before), by = t.between(-0.9, 0.2) * whole;
    const bool at_start = t.below(2) == 0;
    const P end = at_start ? before.front().first() : before.back().last();
    const std::string answer = t.run("LENGTHEN", {Option{"Delta"}, by, PickedObject{object, end}});
    if (answer.starts_with("The arc would")) return;
    const Segments after = t.segments(object);
    t.expect_equal(length_of(after), whole + by, "the new length");
    by < 0 ? t.expect_on(after, before, "what is left is somewhere else")
           : t.expect_on(before, after, "what was there has moved");
}

/// Whether two segments have the same tangent where they meet.
bool smooth(const PathSeg& one, const PathSeg& other) {
    const auto tangent = [](const PathSeg& s, P at) {
        return s.arc ? left_of(unit_towards(s.c, at)) : unit_towards(s.a, s.b);
    };
    for (const P end : {other.first(), other.last()}) {
        if (distance_to({one}, end) > 1e-6) continue;
        if (std::abs(cross(tangent(one, end), tangent(other, end))) < 1e-5) return true;
    }
    return false;
}

void fillet(RandomEdit& t) {
    const auto any = [&]() -> Geom {
        const std::size_t kind = t.below(4);
        return kind < 2 ? Geom(t.line()) : kind == 2 ? Geom(t.arc()) : Geom(t.circle());
    };
    const EntityIndex one = t.add(any()), other = t.add(any());
    const double radius = t.between(0.1, 10);
    t.run("FILLET", {Option{"Radius"}, radius, PickedObject{one, t.somewhere_on(t.segments(one))},
                     PickedObject{other, t.somewhere_on(t.segments(other))}});
    if (t.count() == 2) return;  // the command has refused this fillet
    const Arc* arc = t.entity(2)->as<Arc>();
    if (!arc) return t.expect(false, "the fillet is no arc");
    t.expect_equal(arc->r, radius, "the radius");
    for (const EntityIndex object : {one, other}) {
        const Segments left = t.segments(object);
        t.expect(left.empty() || smooth(left.front(), t.segments(2).front()),
                 "the fillet does not go on smoothly");
    }
}

void chamfer(RandomEdit& t) {
    const Line one = t.line(), other = t.line();
    const double a = t.between(0.1, 5), b = t.between(0.1, 5);
    t.add(one);
    t.add(other);
    t.run("CHAMFER", {Option{"Distance"}, a, b, PickedObject{0, midpoint(one.a, one.b)},
                      PickedObject{1, midpoint(other.a, other.b)}});
    if (t.count() == 2) return;  // the command has refused this chamfer
    const P way1 = unit_towards(one.a, one.b), way2 = unit_towards(other.a, other.b);
    const double sine = cross(way1, way2);
    if (std::abs(sine) < 0.01) return;
    const P corner = one.a + way1 * (cross(other.a - one.a, way2) / sine);
    const Line cut = *t.entity(2)->as<Line>();
    t.expect_equal(distance(corner, cut.a), a, "the first distance");
    t.expect_equal(distance(corner, cut.b), b, "the second distance");
}

/// Returns the smallest difference between `wanted` and the distance of a point from a path. The
/// segments are measured as endless lines and full circles, and the corners as points.
double misses(const Segments& segments, P point, double wanted) {
    double least = 1e9;
    for (const PathSeg& s : segments) {
        const double beside = s.arc ? std::abs(distance(point, s.c) - s.r)
                                    : std::abs(cross(unit_towards(s.a, s.b), point - s.a));
        for (const double away : {beside, distance(point, s.first())})
            least = std::min(least, std::abs(away - wanted));
    }
    return least;
}

void offset(RandomEdit& t) {
    const EntityIndex object = t.add(t.any_curve());
    const Segments before = t.segments(object);
    const bool through = t.below(2) == 0;
    const double by = t.between(0.1, 5);
    const P side = t.point();
    // Ellipses and splines are measured along short chords, which is less exact.
    const double near = path::from_entity(*t.entity(object)) ? t.tolerance() * 10 : 1e-3;
    t.run("OFFSET", {through ? CommandInput(Option{"Through"}) : CommandInput(by),
                     PickedObject{object, before.front().first()}, side});
    if (t.count() == 1) return;  // the command has refused this offset
    const Segments copy = t.segments(1);
    if (through) return t.expect(misses(copy, side, 0) <= near, "the copy misses the point");
    for (std::size_t i = 0; i < copy.size(); i += 1 + copy.size() / 16) {
        t.expect(misses(before, copy[i].at(0.5), by) <= near, "the distance is another");
    }
}

void edit_polyline(RandomEdit& t) {
    const EntityIndex object = t.add(t.open_path());
    const Segments before = t.segments(object);
    std::vector<CommandInput> inputs{PickedObject{object, before.front().first()}};
    if (!t.entity(object)->as<Pline>()) inputs.emplace_back(Option{"Yes"});
    inputs.emplace_back(Option{"Reverse"});
    inputs.emplace_back(Option{"Close"});
    t.run("PEDIT", inputs);
    const Segments after = t.segments(object);
    t.expect_on(before, after, "what was there has moved");
    t.expect_equal(length_of(after),
                   length_of(before) + distance(before.front().first(), before.back().last()),
                   "the length of the closed polyline");
}

void explode(RandomEdit& t) {
    const EntityIndex object = t.add(t.polyline(t.below(2) == 0));
    const Segments before = t.segments(object);
    t.run("EXPLODE", {Picks{object}});
    const Segments after = joined(t.pieces_of(object));
    t.expect_on(after, before, "the pieces are somewhere else");
    t.expect_equal(length_of(after), length_of(before), "the length of the pieces");
}

struct Operation {
    const char* name;
    void (*run)(RandomEdit&);
};
constexpr Operation operations[] = {
    {"TRIM", trim},
    {"EXTEND", extend},
    {"BREAK", break_between},
    {"JOIN", break_and_join},
    {"LENGTHEN", lengthen},
    {"FILLET", fillet},
    {"CHAMFER", chamfer},
    {"OFFSET", offset},
    {"PEDIT", edit_polyline},
    {"EXPLODE", explode},
    {"OFFSET", offset_outline},
    {"JOIN", join_outline},
    {"OVERKILL", clean_outlines},
};

int try_all(std::uint64_t count, std::uint64_t first_seed) {
    App app;
    int failures = 0;
    for (std::uint64_t seed = first_seed; seed < first_seed + count; ++seed) {
        const Operation& operation = operations[seed % std::size(operations)];
        RandomEdit edit(app, seed);
        operation.run(edit);
        if (edit.complaints().empty()) continue;
        ++failures;
        std::printf("%s with seed %llu:\n%s\n", operation.name,
                    static_cast<unsigned long long>(seed), edit.description().c_str());
        for (const std::string& complaint : edit.complaints()) std::puts(complaint.c_str());
    }
    std::printf("%d of %llu edits went wrong.\n", failures, static_cast<unsigned long long>(count));
    return failures == 0 ? 0 : 1;
}

}  // namespace
}  // namespace quv::random_edits

int main(int count, char** arguments) {
    const auto number = [&](int i, std::uint64_t otherwise) {
        return i < count ? std::strtoull(arguments[i], nullptr, 10) : otherwise;
    };
    return quv::random_edits::try_all(number(1, 100'000), number(2, 0));
}
