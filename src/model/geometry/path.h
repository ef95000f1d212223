#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "model/entity.h"

// A path is a row of line and arc segments. This is the form in which objects are measured, cut,
// offset and snapped to.
//
// A position on a path is a number from 0 to the number of segments. Its integer part is the number
// of the segment, and the rest is the share of the way along it: 2.25 is a quarter of the way along
// the third segment. On an arc, this is a quarter of its sweep.
namespace quv {

struct PathSeg {
    bool arc = false;
    P a, b;  // the ends of a line; unused for an arc
    P c;     // the centre of an arc
    // For an arc: its radius, the direction from its centre to its start, and the angle through
    // which it runs, which is negative if it runs clockwise.
    double r = 0, start = 0, sweep = 0;

    static PathSeg line(P a, P b) { return {false, a, b}; }
    static PathSeg around(P c, double r, double start, double sweep) {
        return {true, {}, {}, c, r, start, sweep};
    }
    P at(double u) const {
        if (arc) return c + at_angle(start + u * sweep) * r;
        return u == 1 ? b : a + (b - a) * u;
    }
    P first() const { return at(0); }
    P last() const { return at(1); }
    double length() const { return arc ? r * std::abs(sweep) : distance(a, b); }
};

struct Path {
    std::vector<PathSeg> segs;
    bool closed = false;

    P at(double t) const;
    double end() const { return static_cast<double>(segs.size()); }
};

namespace path {

/// Returns the centre of the arc between two vertices of a polyline. The bulge must not be 0.
inline P arc_center(P a, P b, double bulge) {
    return midpoint(a, b) + left_of(b - a) * ((1 / bulge - bulge) / 4);
}
/// Returns the segment of a polyline that leads from the vertex a to the vertex b.
PathSeg bulge_segment(P a, P b, double bulge);
PathSeg segment(const Pline& pline, std::size_t index);
/// Returns a segment as a line or an arc of its own.
Geom segment_geom(const PathSeg& segment);
BBox bounds(const PathSeg& segment);
/// Returns the direction of a segment at a position, as a unit vector. The position is a share of
/// the segment's length: 0.5 is the middle.
P heading(const PathSeg& segment, double share);

/// Returns the path of a line, arc, circle or polyline; nothing for other kinds.
std::optional<Path> from_geom(const Geom& geom);
/// Returns the path of any curve. Ellipses and splines become many short lines. If `places` is
/// given, these lines follow the curve closely only within these boxes.
std::optional<Path> from_geom_sampled(const Geom& geom, std::span<const BBox> places = {});
inline std::optional<Path> from_entity(const Entity& entity) { return from_geom(entity.geom); }
inline std::optional<Path> from_entity_sampled(const Entity& entity,
                                               std::span<const BBox> places = {}) {
    return from_geom_sampled(entity.geom, places);
}
/// Returns a path as a line, arc, circle or polyline. Returns nothing if no segment has a length.
std::optional<Geom> to_geom(const Path& path);
/// Returns a path as a geometry for an entity with the properties of `like`. If `like` is a
/// polyline with a width, the result is always a polyline, because lines and arcs can't have a
/// width.
std::optional<Geom> to_geom(const Path& path, const Entity& like);
/// Returns a path as a polyline, even if it is a single line or arc. A full circle becomes two
/// arcs. Returns nothing if no segment has a length.
std::optional<Pline> to_polyline(const Path& path);
std::vector<Geom> collect_geoms(const std::vector<Path>& paths, const Entity& like);

Path reversed(const Path& path);
std::vector<PathSeg> reversed_segments(std::span<const PathSeg> segments);
double length(std::span<const PathSeg> segments);
bool start_is_nearer(const Path& path, P point);

/// `count_steps` counts how many steps fit into a length. This tells whether the last step counts
/// if it ends exactly at the end of the length: a length of 6 has 3 steps of 2, or only 2 steps.
enum class StepToEnd { Counts, LeftOut };
/// Returns how many steps of the length `step` fit into `length`. Ignores rounding errors of up to
/// a millionth of a step.
double count_steps(double length, double step, StepToEnd last);

/// If a position is closer to an end of its segment than the tolerance (`geom::point_tolerance`),
/// the functions below return exactly this end. So callers can compare positions with 0 and
/// `end()`.

/// Returns where two segments meet, as pairs of positions on the first and the second segment. Each
/// position is a share of the segment's length: (1, 0.5) if the first segment ends in the middle of
/// the second. Segments that touch, or that cross at a very small angle, meet once. Segments that
/// run along each other don't meet.
std::vector<std::pair<double, double>> segment_intersections(const PathSeg& s1, const PathSeg& s2);
/// Returns the positions on p where p and q meet, in the order of p's segments.
std::vector<double> intersection_params(const Path& p, const Path& q);
/// Whether `cuts` also returns the positions where a path crosses or touches itself. The corners
/// between neighbouring segments are never returned.
/// - `Cut`: yes, except very close to a corner. Where a path goes on smoothly from one segment to
///   the next, rounding errors can make the two cross there.
/// - `CutUpToCorners`: yes, also very close to a corner.
/// - `Ignored`: no.
enum class OwnSides { Cut, CutUpToCorners, Ignored };
/// Returns the positions on p where p meets `edges`. `own` tells whether the positions where p
/// meets itself are returned, too. The positions are ascending and distinct. The end of a closed
/// path is returned as its start, 0.
std::vector<double> cuts(const Path& p, const Path& edges, OwnSides own);
double nearest_param(std::span<const PathSeg> segments, P point);
/// Whether two positions on a path are the same place, within the tolerance for points.
bool is_one_place(const Path& path, double t1, double t2);
/// Returns the part of a path from t1 to t2, as an open path. If t1 > t2 on a closed path, the part
/// leads through the path's end.
Path sub_path(const Path& path, double t1, double t2);
/// Returns a copy of a path at a constant distance from it, on its left side if the distance is
/// positive. Leaves out segments for which there is no room, as in a narrow notch. Returns nothing
/// if no path is left, or more than one.
std::optional<Path> offset(const Path& path, double distance);

}  // namespace path
}  // namespace quv
