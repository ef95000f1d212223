#include "commands/modify/stretched_areas.h"

#include <algorithm>

namespace quv::commands {
namespace {

/// As complex numbers.
P product(P a, P b) { return {a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x}; }
P quotient(P a, P b) { return product(a, {b.x, -b.y}) * (1 / dot(b, b)); }

std::vector<std::vector<P>> outlines_of(const Geom& area) {
    if (const auto* hatch = std::get_if<Shared<Hatch>>(&area)) return (*hatch)->loops;
    return {std::get<Wipeout>(area).pts.copy()};
}

/// The chords of a circle or the like, which may have been erased since.
bool is_round(std::span<const P> outline) {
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

// --- curves that are cut ---------------------------------------------------------

void CutCurves::add(const Geom& geom) {
    if (std::holds_alternative<Line>(geom)) return;
    const auto course = path::from_geom_sampled(geom);
    if (!course) return;
    const bool is_arc = std::holds_alternative<Arc>(geom);
    if (!is_arc && !std::holds_alternative<Pline>(geom)) return add(Curve{*course});
    for (const PathSeg& segment : course->segs) {
        if (!segment.arc) continue;
        const bool first_moves = window_.contains(segment.first());
        add(Curve{{{segment}}, first_moves, window_.contains(segment.last()), !is_arc});
    }
}

void CutCurves::add(Curve curve) {
    for (const PathSeg& segment : curve.course.segs) curve.box.add(path::bounds(segment));
    if (!curve.box.meets(window_) || window_.contains(curve.box)) return;
    // Where curves cross, the corner of an area lies on a chord.
    curve.near = 1e-4 * std::max(curve.box.width(), curve.box.height());
    const P reach{curve.near, curve.near};
    curve.box = {curve.box.min - reach, curve.box.max + reach};
    curves_.push_back(std::move(curve));
}

CornerShares CutCurves::shares(const Geom& area) const {
    CornerShares all;
    for (const std::vector<P>& outline : outlines_of(area)) all.push_back(shares(outline));
    return all;
}

std::vector<P> CutCurves::shares(std::span<const P> outline) const {
    BBox box;
    for (const P corner : outline) box.add(corner);
    std::vector<const Curve*> along;
    for (const Curve& curve : curves_) {
        if (curve.box.meets(box)) along.push_back(&curve);
    }
    const bool stays = !window_.contains(box) && is_round(outline);
    std::vector<P> shares;
    for (const P corner : outline) {
        std::optional<P> own;
        for (std::size_t i = 0; !own && i < along.size(); ++i) own = share(*along[i], corner);
        shares.push_back(own.value_or(P{window_.contains(corner) && !stays ? 1.0 : 0.0, 0}));
    }
    return shares;
}

/// Nothing when the corner lies elsewhere.
std::optional<P> CutCurves::share(const Curve& curve, P corner) {
    if (!curve.box.contains(corner)) return {};
    const double position = path::nearest_param(curve.course.segs, corner);
    if (distance(curve.course.at(position), corner) > curve.near) return {};
    if (curve.first_moves == curve.last_moves) return P{curve.first_moves ? 1.0 : 0.0, 0};
    const P first = curve.course.at(0), last = curve.course.at(1);
    const P along = curve.keeps_bulge ? quotient(corner - first, last - first) : P{position, 0};
    return curve.last_moves ? along : P{1, 0} - along;
}

}  // namespace quv::commands
