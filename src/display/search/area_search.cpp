#include "display/search/area_search.h"

#include <algorithm>

#include "display/search/track_outline.h"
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

BBox box_of(const Track& track) {
    BBox box;
    for (const Stretch& stretch : track.stretches) box.add(stretch.from.at);
    return box;
}
double size_of(const BBox& box) { return std::max(box.width(), box.height()); }

/// As far as a disc can go from the origin.
Track track_with(NearbyLines& lines, double radius) {
    const double chord_error = radius / 4;
    lines.follow_curves_within(chord_error, lines.extents());
    // A chord so near may pass the origin on the other side of its curve.
    if (!RollingDisc(lines, chord_error).fits({}))
        lines.follow_curves_within(chord_error / 25, lines.extents());
    return track_around_origin(lines, radius);
}

/// Gaps that one can't see count as closed; but in an area of a few pixels these are whole
/// passages.
Track track_as_seen(NearbyLines& lines, double gap) {
    constexpr double widest_share = 1.0 / 32;
    const Track track = track_with(lines, gap / 2);
    const double widest = widest_share * size_of(box_of(track));
    if (!track.closed || gap <= widest) return track;
    Track larger = track_with(lines, widest / 2);
    return larger.closed ? larger : track_with(lines, gap / 2);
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

Result<FoundArea> find_area(const SearchContext& context, P point, For use) {
    NearbyLines lines(context, point);
    constexpr double finest = 1e-7;  // that coordinates can tell
    const double gap = std::max(widest_gap * context.pixel, finest);
    Track track = track_as_seen(lines, gap);
    const BBox box = box_of(track);
    const double error = loop_error_in(box, use);
    if (track.closed && error < lines.tolerance()) {
        // Now it is known how fine the lines have to be, and where.
        lines.follow_curves_within(error, box.grown(4 * gap));
        track = track_again(track, lines);
    }
    const double least_gap = std::min(2 * track.radius, fine_gap * size_of(box));
    Loop loop = track.closed ? area_within(track, lines, least_gap, error) : Loop();
    if (lines.exhausted()) {
        const bool in_view =
            !box.valid() || BBox{{}, {}}.grown(widest_view * context.pixel).contains(box);
        return Failure{in_view ? too_many : not_closed_in_view};
    }
    if (loop.size() < 3) return Failure{not_closed};
    for (P& corner : loop) corner = corner + point;
    return FoundArea{std::move(loop), least_gap, lines.cover()};
}

}  // namespace quv::hatch
