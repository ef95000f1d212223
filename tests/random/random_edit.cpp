/*
 * Builds a random drawing, runs commands on it and collects complaints about the results. The
 * constructor empties the drawing and fixes the origin, the rounding and the tolerance for the
 * whole edit. The objects take their places from point(), and add() puts them into the drawing.
 * run() feeds a command and also checks that undo and redo restore the drawing. Checks only record
 * what is wrong and let the edit go on, while description() lists the objects and inputs that led
 * there.
 */
#include "random_edit.h"

#include <algorithm>

#include "app/drawings/steps.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::random_edits {
namespace {

// Limits how far new points lie from the origin in x and y, and also the random radii.
constexpr double reach = 50;

/// Whether an outline has a corner where the two segments have nearly the same tangent. Arcs may
/// cross their neighbours there, but so little that `crossings` doesn't notice.
bool has_flat_corners(const Segments& ring) {
    // The ring is closed, so the last segment comes before the first. The cross product is near
    // zero both where the course goes straight on and where it turns back.
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const PathSeg& before = ring[i == 0 ? ring.size() - 1 : i - 1];
        if (std::abs(cross(path::heading(before, 1), path::heading(ring[i], 0))) < 0.05)
            return true;
    }
    return false;
}

// Only for the description; the command receives the input itself. Lists of objects are shortened
// to "objects".
std::string text_of(const CommandInput& input) {
    const auto of_point = [](P p) {
        return message("{},{}", format_shortest(p.x), format_shortest(p.y));
    };
    if (const P* p = std::get_if<P>(&input)) return of_point(*p);
    if (const double* number = std::get_if<double>(&input)) return format_shortest(*number);
    if (const auto* option = std::get_if<Option>(&input)) return std::string(option->keyword);
    if (const auto* pick = std::get_if<PickedObject>(&input)) {
        return message("object {} at {}", pick->index, of_point(pick->at));
    }
    return std::holds_alternative<Enter>(input) ? "Enter" : "objects";
}

}  // namespace

RandomEdit::RandomEdit(App& app, std::uint64_t seed) : app_(app), random_(seed) {
    // Half of the edits take place millions of units from zero, where coordinates have fewer
    // digits left for fractions.
    origin_ = below(2) == 0 ? P{} : P{5'000'000 + between(0, 1000), 5'300'000 + between(0, 1000)};
    round_numbers_ = below(2) == 0;
    // Near 5,000,000, neighbouring doubles are about 1e-9 apart, so errors add up to more than
    // near zero.
    tolerance_ = origin_ == P{} ? 1e-8 : 2e-7;
    app_.cancel();
    app_.log.clear();
    app_.space().doc = Document();
    // Older steps belong to the document that has just been replaced.
    app_.drawing().shown_steps() = {};
    app_.update_after_change(app_.space(), {.everything = true});
}

double RandomEdit::between(double low, double high) {
    // Uses the upper 53 bits, as many as a double holds, for a share from 0 up to but not
    // including 1. Unlike the standard distributions, this formula gives the same numbers with
    // every library.
    return low + (high - low) * static_cast<double>(random_() >> 11) * 0x1p-53;
}

P RandomEdit::point() {
    // A third of the points lie on an object that exists, as when a user snaps to an end, a
    // midpoint or the nearest point.
    if (count() > 0 && below(3) == 0) {
        const Segments present = segments(static_cast<EntityIndex>(below(count())));
        const double shares[] = {0, 0.5, 1, between(0, 1)};
        // An object without segments gives no place to snap to, so a free point is drawn below.
        if (!present.empty()) return present[below(present.size())].at(shares[below(4)]);
    }
    P p = origin_ + P{between(-reach, reach), between(-reach, reach)};
    if (round_numbers_) p = {std::round(p.x * 10) / 10, std::round(p.y * 10) / 10};
    return p;
}

// Needs at least one segment. The shares keep the place away from the ends.
P RandomEdit::somewhere_on(const Segments& segments) {
    return segments[below(segments.size())].at(between(0.02, 0.98));
}

// --- objects -------------------------------------------------------------------

Line RandomEdit::line() {
    Line line{point(), point()};
    // A quarter of the lines have a fiftieth of the usual length.
    if (below(4) == 0) line.b = line.a + (line.b - line.a) * 0.02;
    return line;
}
Arc RandomEdit::arc() {
    const double start = between(0, 2 * pi);
    // The sweep stays below a full turn of about 6.28, so the arc never closes.
    return {point(), between(0.5, reach), start, start + between(0.1, 6)};
}
Circle RandomEdit::circle() { return {point(), between(0.5, reach)}; }

Pline RandomEdit::polyline(bool closed) {
    const std::size_t n = 3 + below(4);
    std::vector<P> points;
    std::vector<double> bulges;
    for (std::size_t i = 0; i < n; ++i) {
        points.push_back(point());
        // Flatter arcs have such a large radius that a polyline can't store them exactly enough.
        const double bulge = below(2) == 0 ? between(0.1, 1.5) : between(-1.5, -0.1);
        // A bulge is the tangent of a quarter of the arc's angle: 1 is a half circle. A third of
        // the segments are arcs.
        bulges.push_back(below(3) == 0 ? bulge : 0);
    }
    return {points, bulges, closed};
}

Pline RandomEdit::outline() {
    const std::size_t n = 4 + below(9);
    const P center = point();
    Pline outline;
    Segments course;
    do {
        std::vector<P> points;
        std::vector<double> bulges;
        for (std::size_t i = 0; i < n; ++i) {
            // Each corner stays in its own sector, so the corners run around the centre in order.
            // With four corners, the second lies between 90° and 171°. Neighbours are less than
            // 180° apart, so straight edges can't cross; only arcs can.
            const double angle = 2 * pi * (static_cast<double>(i) + between(0, 0.9)) / n;
            points.push_back(center + at_angle(angle) * between(2, reach));
            bulges.push_back(below(4) == 0 ? between(-0.6, 0.6) : 0);
        }
        outline = {points, bulges, true};
        // Arcs may cross other edges, so the outline is drawn anew until it is clean. The number
        // of corners and the centre stay the same.
        course = path::from_geom(outline)->segs;
    } while (!crossings(course, course, 1e-6).empty() || has_flat_corners(course));
    return outline;
}

Pline RandomEdit::worked_outline() {
    Pline worked;
    Segments course;
    do {
        const Pline outline = RandomEdit::outline();
        const std::size_t n = outline.pts.size();
        std::vector<P> points;
        std::vector<double> bulges;
        for (std::size_t i = 0; i < n; ++i) {
            const P corner = outline.pts[i];
            const P back = outline.pts[(i + n - 1) % n] - corner,
                    on = outline.pts[(i + 1) % n] - corner;
            // Only corners between two straight edges are worked; beside an arc the corner stays
            // as it is.
            const bool straight = outline.bulge((i + n - 1) % n) == 0 && outline.bulge(i) == 0;
            if (straight && below(3) > 0) {
                const double shares[] = {0.4, 0.1, 0.01, 1e-4};
                // Takes at most 0.4 of the shorter edge, so that cuts at both ends of an edge
                // leave at least a fifth of it.
                const double way = std::min(length(back), length(on)) * shares[below(4)];
                // The signed angle by which the course turns here. Coming from the left and going
                // up, it is 90°.
                const double turn = std::atan2(cross(on, back), -dot(on, back));
                // Half of the worked corners get an arc that touches both edges, a quarter a
                // straight cut and a quarter an arc that curves the other way. A turn of 90° gives
                // the bulge 0.414.
                const double round = std::tan(turn / 4), kinds[] = {round, round, 0, -round};
                points.push_back(corner + back * (way / length(back)));
                bulges.push_back(kinds[below(4)]);
                points.push_back(corner + on * (way / length(on)));
            } else {
                points.push_back(corner);
            }
            // Belongs to the last point added, from which the original edge goes on. Each point
            // must have exactly one bulge.
            bulges.push_back(outline.bulge(i));
        }
        worked = {points, bulges, true};
        // Flat corners are allowed here, unlike in outline(), because a rounded corner meets its
        // edges smoothly.
        course = path::from_geom(worked)->segs;
    } while (!crossings(course, course, 1e-6).empty());
    return worked;
}

Geom RandomEdit::open_path() {
    if (below(3) == 0) return polyline(false);
    return below(2) == 0 ? Geom(line()) : Geom(arc());
}
Geom RandomEdit::any_path() {
    if (below(3) > 0) return open_path();
    return below(2) == 0 ? Geom(circle()) : Geom(polyline(true));
}
Geom RandomEdit::any_curve() {
    // Three quarters are lines, arcs, circles and polylines; an eighth are ellipses and an eighth
    // splines.
    if (below(4) > 0) return any_path();
    if (below(2) == 0) {
        return Ellipse{point(), between(5, reach), between(1, 20), between(0, pi), {}, {}};
    }
    return Spline{polyline(false).pts, 3, {}, {}};
}

EntityIndex RandomEdit::add(Geom geom) {
    // Must be recorded before the geometry is moved into the document.
    drawn_.push_back(record_text(geom));
    Document& document = app_.space().doc;
    const EntityIndex index = document.push_entity({.geom = std::move(geom)});
    app_.update_after_change(app_.space(), {.slots = {index}});
    return index;
}

Segments RandomEdit::segments(EntityIndex index) const {
    const Entity* object = entity(index);
    const auto path = object ? path::from_entity_sampled(*object) : std::nullopt;
    // An object that is gone or has no path gives an empty list, which callers must expect.
    return path ? path->segs : Segments();
}

Segments RandomEdit::others(EntityIndex but) const {
    Segments all;
    for (EntityIndex i = 0; i < count(); ++i) {
        const Segments more = i == but ? Segments() : segments(i);
        all.insert(all.end(), more.begin(), more.end());
    }
    return all;
}

// --- commands ------------------------------------------------------------------

std::string RandomEdit::run(std::string_view command, const std::vector<CommandInput>& inputs) {
    const auto present = picture();
    const std::size_t steps_before = app_.drawing().shown_steps().undo.size();
    // pieces_of() uses this to tell new objects from those that were there before the command.
    before_ = count();
    inputs_.push_back(std::string(command));
    app_.start(command);
    std::string answer;
    for (const CommandInput& input : inputs) {
        inputs_.push_back(text_of(input));
        // Remembers where the messages of this input begin. The result is the first message after
        // the last input, or empty if that input caused none.
        const std::size_t said = app_.log.size();
        app_.feed(input);
        answer = said < app_.log.size() ? app_.log[said].text : std::string();
    }
    // Ends a command that still waits for input, so that the picture and the steps below are
    // final.
    app_.cancel();

    const auto changed = picture();
    // The command itself must not take back steps, as the count would fall below `steps_before`.
    const std::size_t made = app_.drawing().shown_steps().undo.size() - steps_before;
    if (made == 0) {
        expect(changed == present, "a change without a step to undo");
        return answer;
    }
    // Several steps may cancel each other out, but a single one must change something.
    expect(made > 1 || changed != present, "a step that changes nothing");
    for (std::size_t i = 0; i < made; ++i) steps::undo(app_);
    expect(picture() == present, "undo leaves something changed");
    for (std::size_t i = 0; i < made; ++i) steps::redo(app_);
    expect(picture() == changed, "redo brings back something else");
    return answer;
}

// Includes the index and the id, so undo must restore the same objects and not just the same
// shapes.
std::vector<std::string> RandomEdit::picture() const {
    std::vector<std::string> objects;
    app_.space().doc.entities.for_each([&](EntityIndex index, const Entity& entity) {
        objects.push_back(message("{} {} {}", index, entity.id, record_text(entity.geom)));
    });
    return objects;
}

std::vector<Segments> RandomEdit::pieces_of(EntityIndex index) const {
    std::vector<Segments> pieces;
    for (std::size_t i = 0; i < count(); ++i) {
        // With three objects before the command and five after it, the pieces of object 1 are
        // sought at 1, 3 and 4.
        if (i != index && i < before_) continue;
        if (const Segments piece = segments(static_cast<EntityIndex>(i)); !piece.empty()) {
            pieces.push_back(piece);
        }
    }
    return pieces;
}

// --- checks --------------------------------------------------------------------

void RandomEdit::expect(bool so, std::string_view what) {
    if (!so) complaints_.emplace_back(what);
}

void RandomEdit::expect_on(const Segments& segments, const Segments& course,
                           std::string_view what) {
    // Checks one direction only: `segments` must lie on `course` but needn't cover it, and an
    // empty list passes. Comparing the lengths as well shows missing parts.
    double away = 0;
    for (const P p : points_on(segments)) away = std::max(away, distance_to(course, p));
    if (!(away <= tolerance_))
        complaints_.push_back(message("{}: {}", what, format_shortest(away)));
}

void RandomEdit::expect_equal(double found, double wanted, std::string_view what) {
    // Written as a negation so that a result that is not a number also gives a complaint. Lengths
    // may differ by ten times the tolerance for points.
    if (!(std::abs(found - wanted) <= tolerance_ * 10)) {
        complaints_.push_back(
            message("{}: {}, not {}", what, format_shortest(found), format_shortest(wanted)));
    }
}

std::string RandomEdit::description() const {
    return "  " + join(drawn_, "\n  ") + "\n  > " + join(inputs_, "\n  > ");
}

}  // namespace quv::random_edits
