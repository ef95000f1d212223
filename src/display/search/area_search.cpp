#include "display/search/area_search.h"

#include <algorithm>
#include <cmath>

#include "display/search/rolling_disc.h"
#include "display/search/track.h"
#include "model/geometry/geom.h"

// A disc as wide as the widest gap that counts as closed rolls along the lines around the point.
namespace quv::hatch {
namespace {

constexpr const char* not_closed_in_view =
    "No closed boundary in view. Make sure the area is fully closed, or use the Select option.";
constexpr const char* not_closed =
    "No closed boundary around that point. Make sure the area is fully closed.";

/// In pixels, how far apart lines may end.
constexpr double widest_gap = 0.75;
/// In pixels: no view reaches farther from the point.
constexpr double widest_view = 2000;
/// As a share of the area's size: lines that end so close to each other meet.
constexpr double fine_gap = 7.5e-5;

/// Leaves out lines that the loop follows there and back.
Loop without_dead_ends(Loop loop, double tolerance) {
    if (loop.empty()) return loop;
    // None begins at such a corner.
    std::ranges::rotate(loop, std::ranges::min_element(
                                  loop, {}, [](P p) { return std::pair(p.x, p.y); }));
    loop.push_back(loop.front());
    Loop kept;
    for (const P next : loop) {
        while (kept.size() > 1) {
            const P tip = kept.back(), before = kept[kept.size() - 2];
            const bool ends_there = geom::distance_to_segment(next, before, tip) <= tolerance;
            if (!ends_there && geom::distance_to_segment(before, tip, next) > tolerance) break;
            kept.pop_back();
            if (ends_there) break;
        }
        if (kept.empty() || distance(kept.back(), next) > tolerance) kept.push_back(next);
    }
    if (kept.size() > 1 && distance(kept.front(), kept.back()) <= tolerance) kept.pop_back();
    return kept;
}

}  // namespace

bool is_hidden_by(const Document& document, EntityIndex cover, EntityIndex index) {
    return document.entity(index)->dorder < document.entity(cover)->dorder;
}

bool covers(const Entity& entity, const Affine& placement, P point) {
    const Wipeout* wipeout = entity.as<Wipeout>();
    if (!wipeout) return false;
    std::vector<P> outline = wipeout->pts.copy();
    for (P& p : outline) p = placement(p);
    return geom::point_in_polygon(outline, point);
}

Result<FoundArea> find_area(const Sight& sight, P point) {
    NearbyLines lines(sight, point);
    const double gap = std::max(widest_gap * sight.pixel, 1e-7);
    lines.follow_curves_within(gap / 2, lines.extents());
    Track track = track_around_origin(lines, gap / 2);
    BBox box;
    for (const Stretch& stretch : track.stretches) box.add(stretch.from.at);
    const double needed = chord_error_in(box);
    if (track.end == Track::End::Closed && needed < gap / 2) {
        // Now it is known how fine the lines have to be, and where.
        lines.follow_curves_within(needed, box.grown(4 * gap));
        track = track_again(track, lines);
    }
    if (track.end == Track::End::Open) return Failure{not_closed};
    if (track.end == Track::End::TooLong) {
        const bool in_view = BBox{{}, {}}.grown(widest_view * sight.pixel).contains(box);
        return Failure{in_view ? too_many : not_closed_in_view};
    }
    const double size = std::max(box.width(), box.height());
    const double finest = std::min(gap, size * fine_gap);
    Loop loop = outline_along(track, lines, finest / 2);
    loop = straightened(without_dead_ends(std::move(loop), finest / 4), finest / 4);
    for (P& corner : loop) corner = corner + point;
    return FoundArea{std::move(loop), finest, lines.cover()};
}

}  // namespace quv::hatch
