#include "commands/modify/stretched_areas.h"

#include <algorithm>

namespace quv::commands {
namespace {

/// As complex numbers.
P product(P a, P b) { return {a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x}; }
P quotient(P a, P b) { return product(a, {b.x, -b.y}) * (1 / dot(b, b)); }

/// The chords of a circle or the like, which may have been erased since.
bool is_round(const std::vector<P>& outline) {
    const std::size_t count = outline.size();
    if (count < 8) return false;
    for (std::size_t i = 0; i < count; ++i) {
        const P corner = outline[(i + 1) % count];
        const P before = corner - outline[i], after = outline[(i + 2) % count] - corner;
        if (dot(before, after) < 0.6 * length(before) * length(after)) return false;
    }
    return true;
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

// --- outlines --------------------------------------------------------------------

Outlines::Course Outlines::course(Path path, const BBox& box) {
    // Where curves cross, the corner of an area lies on a chord.
    const double near = 1e-4 * std::max(box.width(), box.height());
    const P reach{near, near};
    path::SegmentBoxes segments(path);
    return {std::move(path), std::move(segments), {box.min - reach, box.max + reach}, near};
}

bool Outlines::Course::passes(P place) const {
    if (!box.contains(place)) return false;
    if (path.segs.empty()) return true;
    return !segments.near(PathSeg::line(place, place), near, [&](std::size_t i) {
        const PathSeg& segment = path.segs[i];
        return distance(segment.at(path::nearest_param({&segment, 1}, place)), place) > near;
    });
}

void Outlines::add(const Geom& geom, const BBox& box, bool moves) {
    const auto whole = path::from_geom_sampled(geom);
    if (!whole && !std::holds_alternative<Insert>(geom)) return;
    if (moves && box.valid()) {
        moving_.push_back(course(whole.value_or(Path()), box));
        moving_places_.insert(moving_.back().box, static_cast<std::uint32_t>(moving_.size() - 1));
    }
    if (!whole || window_.contains(box) || std::holds_alternative<Line>(geom)) return;
    const bool is_arc = std::holds_alternative<Arc>(geom);
    if (!is_arc && !std::holds_alternative<Pline>(geom)) {
        return curves_.push_back({course(*whole, box)});
    }
    for (const PathSeg& segment : whole->segs) {
        const BBox around = path::bounds(segment);
        if (!segment.arc || !around.meets(window_) || window_.contains(around)) continue;
        const bool first_moves = window_.contains(segment.first());
        const bool last_moves = window_.contains(segment.last());
        curves_.push_back({course({{segment}}, around), first_moves, last_moves, !is_arc});
    }
}

/// Nothing when the corner lies elsewhere.
std::optional<P> Outlines::CutCurve::share(P corner) const {
    if (!course.passes(corner)) return {};
    if (first_moves == last_moves) return P{first_moves ? 1.0 : 0.0, 0};
    const Path& path = course.path;
    const P first = path.at(0), last = path.at(1);
    const P along = keeps_bulge ? quotient(corner - first, last - first)
                                : P{path::nearest_param(path.segs, corner), 0};
    return last_moves ? along : P{1, 0} - along;
}

CornerShares Outlines::shares(const Geom& area) const {
    const bool is_cover = std::holds_alternative<Wipeout>(area);
    CornerShares all;
    for (const std::vector<P>& outline : outlines_of(area)) {
        const auto inside = [&](P corner) { return window_.contains(corner); };
        // A cover shows an outline of its own.
        const bool stays = is_round(outline) && !std::ranges::all_of(outline, inside);
        const auto goes_along = [&](P corner) {
            const auto is_beside = [&](std::uint32_t i) { return !moving_[i].passes(corner); };
            return inside(corner) &&
                   (is_cover ? !stays : !moving_places_.query({corner, corner}, is_beside));
        };
        std::vector<P>& shares = all.emplace_back();
        for (const P corner : outline) {
            std::optional<P> own;
            for (std::size_t i = 0; !own && i < curves_.size(); ++i) own = curves_[i].share(corner);
            shares.push_back(own.value_or(P{goes_along(corner) ? 1.0 : 0.0, 0}));
        }
    }
    return all;
}

}  // namespace quv::commands
