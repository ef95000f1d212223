/*
 * Works out how far each corner of a hatch or cover moves when a STRETCH window cuts it, and
 * builds the changed geometry. add() records the corners and indexes their places; follow(),
 * follow_text() and keep() match the outlines of other objects against them and write through
 * Corner::share into the caller's CornerShares. finish() then decides what the outlines left open,
 * and with_moved_corners() turns the shares into new outlines. Areas have to be added before the
 * objects that should affect them, since matching sees just the corners recorded so far.
 */
#include "commands/modify/stretched_areas.h"

#include <algorithm>
#include <map>

#include "model/geometry/path.h"
#include "model/geometry/segment_boxes.h"

namespace quv::commands {
namespace {

/// As complex numbers.
P product(P a, P b) { return {a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x}; }
// Multiplies by the conjugate and divides by the squared length, so b must not be zero. For
// instance, (0, 2) by (0, 1) gives (2, 0).
P quotient(P a, P b) { return product(a, {b.x, -b.y}) * (1 / dot(b, b)); }

/// The chords of a circle or the like, which may have been erased since.
bool is_round(const std::vector<P>& outline) {
    const std::size_t count = outline.size();
    if (count < 8) return false;
    for (std::size_t i = 0; i < count; ++i) {
        const P corner = outline[(i + 1) % count];
        const P before = corner - outline[i], after = outline[(i + 2) % count] - corner;
        // 0.6 is the cosine of about 53 degrees, the sharpest turn allowed: a regular octagon
        // turns by 45 degrees and passes. A repeated point gives length 0, and as 0 < 0 is false,
        // it doesn't end the check.
        if (dot(before, after) < 0.6 * length(before) * length(after)) return false;
    }
    return true;
}

/// Where curves cross, the corner of an area lies on a chord.
double nearness(const BBox& box) { return 1e-4 * std::max(box.width(), box.height()); }

/// The way of an outline, or of a part of it.
class Course {
  public:
    /// The path has no segments in a block reference, which moves whole.
    Course(Path path, const BBox& box)
        : path_(std::move(path)), segments_(path_), near_(nearness(box)), box_(box.grown(near_)) {}
    const Path& path() const { return path_; }

    bool passes(P place) const { return passes(place, near_); }
    /// Whether it also goes on from a corner that it passes.
    bool goes_on(P corner, P way) const {
        // The tolerance is at most a tenth of the step. Otherwise a short step would pass merely
        // because the corner does: with near_ at 0.01, a step of 0.005 is checked to 0.0005.
        return !path_.segs.empty() && passes(corner + way, std::min(near_, 0.1 * length(way)));
    }

  private:
    bool passes(P place, double near) const {
        if (!box_.contains(place)) return false;
        if (path_.segs.empty()) return true;
        // The callback returns true to go on past a segment that is too far away and false to stop
        // at a hit, hence the negation.
        return !segments_.near(PathSeg::line(place, place), near, [&](std::size_t i) {
            const PathSeg& segment = path_.segs[i];
            return distance(segment.at(path::nearest_param({&segment, 1}, place)), place) > near;
        });
    }

    // The order of these members matters: segments_ is built from path_, and box_ from near_.
    Path path_;
    path::SegmentBoxes segments_;
    double near_;
    BBox box_;
};

/// A curve that the window cuts.
struct CutCurve {
    Course course;
    bool first_moves = false, last_moves = false;
    bool keeps_bulge = false;

    /// Nothing when the corner lies elsewhere.
    std::optional<P> share(P corner) const {
        if (!course.passes(corner)) return {};
        if (first_moves == last_moves) return P{first_moves ? 1.0 : 0.0, 0};
        const Path& path = course.path();
        const P first = path.at(0), last = path.at(1);
        // The ratio of corner to chord stays fixed while one end moves. On a half circle from (0,
        // 0) to (10, 0), the corner (5, 5) gets (0.5, 0.5). If the last end moves by (2, 0), the
        // corner moves by (1, 1) to (6, 6), again the top of a half circle.
        const P along = keeps_bulge ? quotient(corner - first, last - first)
                                    : P{path::nearest_param(path.segs, corner), 0};
        return last_moves ? along : P{1, 0} - along;
    }
};

std::vector<CutCurve> cut_curves(const Geom& outline, const Path& whole, const BBox& box,
                                 const BBox& window) {
    std::vector<CutCurve> curves;
    if (window.contains(box) || std::holds_alternative<Line>(outline)) return curves;
    const bool is_arc = std::holds_alternative<Arc>(outline);
    if (!is_arc && !std::holds_alternative<Pline>(outline)) {
        // Both flags stay false, so share() gives 0 and the corners on such a curve stay where
        // they are.
        curves.push_back({Course(whole, box)});
        return curves;
    }
    for (const PathSeg& segment : whole.segs) {
        const BBox around = path::bounds(segment);
        // An arc wholly inside the window doesn't bend, so its corners are left to meet().
        if (!segment.arc || !around.meets(window) || window.contains(around)) continue;
        curves.push_back({Course({{segment}}, around), window.contains(segment.first()),
                          window.contains(segment.last()), !is_arc});
    }
    return curves;
}

}  // namespace

bool is_area(const Geom& geom) {
    return std::holds_alternative<Shared<Hatch>>(geom) || std::holds_alternative<Wipeout>(geom);
}

std::vector<std::vector<P>> outlines_of(const Geom& area) {
    if (const auto* hatch = std::get_if<Shared<Hatch>>(&area)) return (*hatch)->loops;
    return {std::get<Wipeout>(area).pts.copy()};
}

std::optional<Geom> with_moved_corners(const Geom& area, const CornerShares& shares, P way) {
    std::vector<std::vector<P>> outlines = outlines_of(area);
    bool moved = false;
    for (std::size_t i = 0; i < outlines.size(); ++i) {
        for (std::size_t k = 0; k < outlines[i].size(); ++k) {
            // The shares must have the same shape as outlines_of(area), as they are indexed
            // without a check. A share of (0.5, 0) moves a corner by half the way.
            outlines[i][k] = outlines[i][k] + product(shares[i][k], way);
            moved |= shares[i][k] != P();
        }
    }
    if (!moved) return {};
    if (const auto* hatch = std::get_if<Shared<Hatch>>(&area)) {
        Shared<Hatch> changed = *hatch;
        changed.edit().loops = std::move(outlines);
        return changed;
    }
    return Wipeout{outlines.front()};
}

void AreaCorners::add(const Geom& area, CornerShares& shares) {
    // A round cover that the window cuts gets no shares here, but from the curves in follow(). The
    // corners of other covers start with the whole way if they are inside the window.
    const bool is_cover = std::holds_alternative<Wipeout>(area);
    const auto is_inside = [&](P corner) { return window_.contains(corner); };
    shares.clear();
    for (const std::vector<P>& outline : outlines_of(area)) {
        // A cover shows an outline of its own.
        const bool moves_alone =
            is_cover && !(is_round(outline) && !std::ranges::all_of(outline, is_inside));
        std::vector<P>& own = shares.emplace_back(outline.size());
        const std::size_t first = corners_.size(), count = outline.size();
        for (std::size_t i = 0; i < count; ++i) {
            const bool inside = is_inside(outline[i]);
            if (moves_alone && inside) own[i] = {1, 0};
            places_.insert({outline[i], outline[i]}, static_cast<std::uint32_t>(corners_.size()));
            const std::array neighbors = {outline[(i + count - 1) % count],
                                          outline[(i + 1) % count]};
            // The corner keeps a pointer into `shares`. Adding further outlines moves the inner
            // vectors without relocating their elements, but the caller must keep them alive and
            // unresized until finish() is done.
            corners_.push_back({outline[i], neighbors, &own[i], first, count, inside && !is_cover});
        }
    }
}

// The pointers hold until the next add(), which may reallocate corners_.
std::vector<AreaCorners::Corner*> AreaCorners::corners_near(const BBox& box) {
    std::vector<Corner*> near;
    if (!box.valid()) return near;
    places_.query(box.grown(nearness(box)), [&](std::uint32_t i) {
        near.push_back(&corners_[i]);
        return true;
    });
    return near;
}

void AreaCorners::meet(std::span<Corner* const> near, const Path& outline, const BBox& box,
                       bool moves) {
    const Course course(outline, box);
    for (Corner* corner : near) {
        // A settled corner no longer goes along, so later outlines can't overwrite its share here.
        if (!corner->goes_along || !course.passes(corner->at)) continue;
        corner->is_met = true;
        if (moves) *corner->share = {1, 0};
        const auto goes_on = [&](std::size_t side, double part) {
            return course.goes_on(corner->at, (corner->neighbors[side] - corner->at) * part);
        };
        const double start = 0.01;
        if (!moves) {
            // A probe at 1% of the way to each neighbor tells along which sides the outline runs
            // from this corner.
            for (std::size_t side = 0; side < 2; ++side) corner->held[side] |= goes_on(side, start);
        } else if (outline.closed) {
            // A bed in the corner of a room is none of its walls.
            corner->is_led |= goes_on(0, 1) && goes_on(1, 1);
        } else {
            // An open wall leads if it starts along either side, while a closed outline must reach
            // both neighbors.
            corner->is_led |= goes_on(0, start) || goes_on(1, start);
        }
    }
}

void AreaCorners::follow(const Geom& outline, const BBox& box, bool moves) {
    const std::vector<Corner*> near = corners_near(box);
    if (near.empty()) return;  // a town may be stretched, and curves have thousands of chords
    const Donut* donut = std::get_if<Donut>(&outline);
    const auto whole = path::from_geom_sampled(donut ? Geom(Circle{donut->c, donut->ro}) : outline);
    if (!whole && !std::holds_alternative<Insert>(outline)) return;
    meet(near, whole.value_or(Path()), box, moves);
    if (!whole) return;
    for (const CutCurve& curve : cut_curves(outline, *whole, box, window_)) {
        // This ignores goes_along, because chords of a cut curve also shift outside the window.
        // The first curve that gives a share wins.
        for (Corner* corner : near) {
            const auto share = corner->is_settled ? std::nullopt : curve.share(corner->at);
            if (share) corner->settle(*share);
        }
    }
}

void AreaCorners::follow_text(const std::vector<P>& outline, const BBox& box, bool moves) {
    const Pline place{outline, {}, true};
    follow(place, box, moves);  // it may have become one with those of others
    const auto path = path::from_geom(place);
    if (!path || !box.valid()) return;
    const Course course(*path, box);
    std::map<std::size_t, int> there;  // how many corners of which outline
    places_.query(box.grown(nearness(box)), [&](std::uint32_t i) {
        const Corner& corner = corners_[i];
        if (corner.count == 4 && course.passes(corner.at)) ++there[corner.first];
        return true;
    });
    for (const auto& [first, count] : there) {
        // Not all four are there when the text has become longer or shorter since.
        if (count < 2) continue;
        // With `first` at 12, this settles corners 12 to 15. One share for all four keeps the
        // shape of the free place, and replaces what follow() has set.
        for (std::size_t i = first; i < first + 4; ++i) corners_[i].settle({moves ? 1.0 : 0.0, 0});
    }
}

void AreaCorners::keep(const Geom& outline, const BBox& box) {
    const std::vector<Corner*> near = corners_near(box);
    if (near.empty()) return;
    // With `false`, meet() records met corners and held sides but writes no share.
    if (const auto whole = path::from_geom_sampled(outline)) meet(near, *whole, box, false);
}

void AreaCorners::finish() {
    for (Corner& corner : corners_) {
        // This comes before the next loop, which asks whether an outline still has a corner that
        // follows.
        if (corner.goes_along && corner.stays()) *corner.share = {};
    }
    for (std::size_t i = 0; i < corners_.size(); i += corners_[i].count) {
        const auto outline = std::span(corners_).subspan(i, corners_[i].count);
        const auto follows = [](const Corner& corner) {
            return corner.goes_along && *corner.share != P();
        };
        if (std::ranges::none_of(outline, follows)) continue;
        // Lines may have been erased since.
        for (Corner& corner : outline) {
            // If a line takes one corner of a hatch along and no outline meets another corner
            // inside the window, that one moves the whole way too. A corner that was met keeps its
            // share, even 0.
            if (corner.goes_along && !corner.is_met) *corner.share = {1, 0};
        }
    }
}

}  // namespace quv::commands
