#include "outlines.h"

#include <algorithm>

namespace quv::random_edits {
namespace {

/// Returns the same outline as if it had been drawn again. It begins at another corner and, in half
/// of the cases, runs in the opposite direction. Its points have rounding errors, as if they had
/// been typed as relative coordinates.
Pline drawn_again(RandomEdit& t, const Pline& outline) {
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

/// Whether a point lies inside a closed outline: a ray to the right crosses the outline an odd
/// number of times.
bool is_inside(const Segments& segments, P place) {
    constexpr int chords = 24;
    bool inside = false;
    for (const PathSeg& segment : segments) {
        const int steps = segment.arc ? chords : 1;
        for (int i = 0; i < steps; ++i) {
            const P a = segment.at(static_cast<double>(i) / steps);
            const P b = segment.at(static_cast<double>(i + 1) / steps);
            if ((place.y < a.y) == (place.y < b.y)) continue;
            inside ^= place.x < a.x + (b.x - a.x) * (place.y - a.y) / (b.y - a.y);
        }
    }
    return inside;
}

/// A grid of points on one side of an outline, inside or outside, with the distance of each point
/// from the outline. Points on the other side have the distance 0.
class Surroundings {
  public:
    Surroundings(const Segments& outline, bool inside, double reach, double step) : step_(step) {
        BBox box;
        for (const P p : points_on(outline)) box.add(p);
        // The uneven number keeps the rows of the grid away from corners with round coordinates.
        box = box.grown(0.1234567 + (inside ? 0 : 3 * reach));
        columns_ = static_cast<std::size_t>(box.width() / step) + 2;
        const std::size_t rows = static_cast<std::size_t>(box.height() / step) + 2;
        for (std::size_t i = 0; i < columns_ * rows; ++i) {
            const P place =
                box.min +
                P{static_cast<double>(i % columns_), static_cast<double>(i / columns_)} * step;
            places.push_back(place);
            away.push_back(is_inside(outline, place) == inside ? distance_to(outline, place) : 0);
        }
    }
    std::vector<P> places;
    std::vector<double> away;

    /// Returns the number of separate areas in which every point is at least `least` away from the
    /// outline.
    std::size_t parts(double least) const {
        std::vector<bool> open(away.size());
        for (std::size_t i = 0; i < away.size(); ++i) open[i] = away[i] >= least;
        std::size_t count = 0;
        for (std::size_t first = 0; first < open.size(); ++first) {
            if (!open[first]) continue;
            ++count;
            std::vector<std::size_t> next{first};
            while (!next.empty()) {
                const std::size_t i = next.back();
                next.pop_back();
                if (i >= open.size() || !open[i]) continue;
                open[i] = false;
                next.insert(next.end(), {i + 1, i - 1, i + columns_, i - columns_});
            }
        }
        return count;
    }

  private:
    double step_;
    std::size_t columns_;
};

}  // namespace

void offset_outline(RandomEdit& t) {
    const EntityIndex object = t.add(t.below(2) == 0 ? t.outline() : t.worked_outline());
    const Segments before = t.segments(object);
    const double by = t.between(0.1, 10);
    const P side = t.point();
    if (distance_to(before, side) < 0.01) return;  // too close to the outline to tell the side
    const bool inside = is_inside(before, side);
    t.run("OFFSET", {by, PickedObject{object, before.front().first()}, side});
    if (t.count() == 1) {
        const Surroundings around(before, inside, by, std::max(by / 4, 0.3));
        const auto is_one_part = [&](double share) { return around.parts(share * by) == 1; };
        const double shares[] = {0.8, 0.85, 0.9, 0.95, 1, 1.05};
        return t.expect(by < 1.2 || !std::ranges::all_of(shares, is_one_part),
                        "there would be room for a copy");
    }
    const Segments copy = t.segments(1);
    const auto is_too_near = [&](P p) { return distance_to(before, p) < 0.998 * by; };
    t.expect(std::ranges::none_of(points_on(copy), is_too_near), "the copy cuts into the outline");
    t.expect(crossings(copy, copy, 0.01 * by).empty(), "the copy crosses itself");
    // At sharp corners, the copy is further than `by` away from the outline. The check below skips
    // points near these corners.
    std::vector<std::pair<P, double>> tips;
    for (const PathSeg& s : copy) {
        const double reach = distance_to(before, s.first());
        if (reach > 1.001 * by) tips.emplace_back(s.first(), reach);
    }
    const Surroundings around(before, inside, by, 4);
    for (std::size_t i = 0; i < around.places.size(); ++i) {
        const P place = around.places[i];
        const auto is_cut_off = [&](const auto& tip) {
            return distance(place, tip.first) < tip.second + 0.1;
        };
        if (around.away[i] < 1.1 * by + 0.5 || std::ranges::any_of(tips, is_cut_off)) continue;
        t.expect(is_inside(copy, place) == inside, "the copy leaves out a part of the outline");
    }
}

void join_outline(RandomEdit& t) {
    const Pline outline = t.outline();
    const Segments course = path::from_geom(outline)->segs;
    Segments pieces = course;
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
    t.expect_on(t.segments(0), course, "the outline is somewhere else");
    t.expect_equal(length_of(t.segments(0)), length_of(course), "the length of the outline");
}

void clean_outlines(RandomEdit& t) {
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
