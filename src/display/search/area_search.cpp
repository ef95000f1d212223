#include "display/search/area_search.h"

#include <algorithm>

#include "display/search/track_outline.h"
#include "model/geometry/geom.h"

// Finds the area around a point with a disc that rolls along the lines there (rolling_disc.h).
//
// 1. The disc is as wide as the widest gap that counts as closed. Its path shows how large the area
//    is.
// 2. For an area of this size, the chords of curves may be too coarse. Then they are made finer,
//    and the disc rolls along them again.
// 3. `area_within` turns the path of the disc into a loop.
namespace quv::hatch {
namespace {

constexpr const char* not_closed_in_view =
    "No closed boundary in view. Make sure the area is fully closed, or use the Select option.";
constexpr const char* not_closed =
    "No closed boundary around that point. Make sure the area is fully closed.";

/// The widest gap between lines that counts as closed, in pixels.
constexpr double widest_gap = 0.75;
/// Two points that are in view at the same time are at most this far apart, in pixels.
constexpr double widest_view = 2000;
/// Two lines count as joined if their ends are at most this far apart, as a share of the size of
/// the area.
constexpr double fine_gap = 7.5e-5;

BBox box_of(const Track& track) {
    BBox box;
    for (const Movement& movement : track.movements) box.add(movement.from.at);
    return box;
}
double size_of(const BBox& box) { return std::max(box.width(), box.height()); }

/// Rolls a disc of this radius along the lines that enclose the picked point, which is the origin,
/// and returns the path of the disc.
Track track_with(NearbyLines& lines, double radius) {
    const double chord_error = radius / 4;
    lines.follow_curves_within(chord_error, lines.extents());
    // Curves are replaced by chords. If a chord is very near to the origin (the picked point), its
    // curve may pass on the other side of this point. So the chords have to be finer.
    if (!RollingDisc(lines, chord_error).fits({}))
        lines.follow_curves_within(chord_error / 25, lines.extents());
    return track_around_origin(lines, radius);
}

/// Rolls a disc along the lines that enclose the picked point, and returns the path of the disc.
/// The first disc is as wide as `gap`, the widest gap that the user can't see. It can't roll
/// through such gaps, so they count as closed. But in an area that is only a few pixels wide, this
/// disc may be too wide for real passages. So if the disc is wider than 1/32 of the area, a second
/// disc is tried, which is exactly 1/32 as wide as the area. If the second disc escapes through a
/// gap, the path of the first one is returned.
Track track_as_seen(NearbyLines& lines, double gap) {
    constexpr double widest_share = 1.0 / 32;
    const Track track = track_with(lines, gap / 2);
    const double widest = widest_share * size_of(box_of(track));
    if (!track.closed || gap <= widest) return track;
    Track larger = track_with(lines, widest / 2);
    return larger.closed ? larger : track_with(lines, gap / 2);
}

}  // namespace

bool is_hidden_by(const Document& document, EntityIndex wipeout, EntityIndex index) {
    return document.entity(index)->dorder < document.entity(wipeout)->dorder;
}

bool is_wipeout_over(const Entity& entity, const Affine& placement, P point) {
    const Wipeout* wipeout = entity.as<Wipeout>();
    if (!wipeout) return false;
    std::vector<P> outline = wipeout->pts.copy();
    for (P& p : outline) p = placement(p);
    return geom::point_in_polygon(outline, point);
}

Result<FoundArea> find_area(const SearchContext& context, P point, AreaUse use) {
    NearbyLines lines(context, point);
    constexpr double finest = 1e-7;  // the narrowest gap that coordinates can express
    const double gap = std::max(widest_gap * context.pixel, finest);
    Track track = track_as_seen(lines, gap);
    const BBox box = box_of(track);
    const double error = loop_error_in(box, use);
    if (track.closed && error < lines.tolerance()) {
        // A disc has rolled along the lines that enclose the area, so the size of the area is now
        // known. Makes the chords of curves fine enough for an area of this size, and rolls the
        // disc around it again.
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
    return FoundArea{std::move(loop), least_gap, lines.wipeout()};
}

}  // namespace quv::hatch
