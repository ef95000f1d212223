#include "outlines.h"

#include <algorithm>

namespace quv::random_edits {
namespace {

/// The same outline from another corner on, maybe the other way round, by relative coordinates.
Pline drawn_again(Trial& t, const Pline& outline) {
    const std::size_t n = outline.pts.size(), first = t.below(n);
    const bool backwards = t.below(2) == 0;
    std::vector<P> points;
    std::vector<double> bulges;
    for (std::size_t i = 0; i < n; ++i) {
        const std::size_t here = (backwards ? first + n - i : first + i) % n;
        points.push_back(outline.pts[first] + (outline.pts[here] - outline.pts[first]));
        bulges.push_back(backwards ? -outline.bulge((here + n - 1) % n) : outline.bulge(here));
    }
    return {points, bulges, true};
}

}  // namespace

void offset_outline(Trial& t) {
    const EntityIndex object = t.add(t.outline());
    const Strokes before = t.strokes(object);
    const double by = t.between(0.1, 10);
    t.run("OFFSET", {by, PickedObject{object, before.front().first()}, t.point()});
    if (t.count() == 1) return;  // refused
    const Strokes copy = t.strokes(1);
    const auto is_too_near = [&](P p) { return distance_to(before, p) < 0.998 * by; };
    t.expect(std::ranges::none_of(points_on(copy), is_too_near), "the copy cuts into the outline");
    t.expect(crossings(copy, copy, 0.01 * by).empty(), "the copy crosses itself");
}

void join_outline(Trial& t) {
    const Pline outline = t.outline();
    const Strokes course = path::from_geom(outline)->segs;
    Strokes pieces = course;
    for (std::size_t i = pieces.size(); i > 1; --i) std::swap(pieces[i - 1], pieces[t.below(i)]);
    Picks all;
    for (const PathSeg& piece : pieces) {
        const bool turned = t.below(2) == 0;
        all.push_back(t.add(
            path::segment_geom(turned ? path::reversed_segments({&piece, 1}).front() : piece)));
    }
    t.run("JOIN", {all});
    const Pline* joined = t.entity(0)->as<Pline>();
    t.expect(joined && joined->closed, "the outline is not closed");
    t.expect_on(t.strokes(0), course, "the outline is somewhere else");
    t.expect_equal(length_of(t.strokes(0)), length_of(course), "the length of the outline");
}

void clean_outlines(Trial& t) {
    const Pline outline = t.outline();
    t.add(outline);
    t.add(drawn_again(t, outline));
    std::vector<P> moved = outline.pts.copy();
    moved[t.below(moved.size())].x += 0.001;
    t.add(Pline{moved, outline.bulges, true});
    t.run("OVERKILL", {Picks{0, 1, 2}});
    t.expect(t.entity(0) && !t.entity(1), "an outline that was drawn twice is still there twice");
    t.expect(t.entity(2), "another outline is gone");
}

}  // namespace quv::random_edits
