#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "model/entity.h"

// Line and arc segments in a row: the one form in which objects are measured,
// cut, offset and snapped to. A position on a path is a number from 0 to the
// number of segments: the integer part names the segment, the rest is the share
// of the way along it (of the sweep, for an arc).
namespace quv {

struct PathSeg {
    bool arc = false;
    P a, b;                              // a line's ends
    P c;                                 // an arc's centre …
    double r = 0, start = 0, sweep = 0;  // … and its signed, counter-clockwise sweep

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

/// Of the segment between two vertices of a polyline; the bulge is not 0.
inline P arc_center(P a, P b, double bulge) {
    return midpoint(a, b) + left_of(b - a) * ((1 / bulge - bulge) / 4);
}
/// The segment of a polyline between two vertices.
PathSeg bulge_segment(P a, P b, double bulge);
PathSeg segment(const Pline& pline, std::size_t index);
/// The line or arc that a segment is by itself.
Geom segment_geom(const PathSeg& segment);
BBox bounds(const PathSeg& segment);
/// The unit vector of the way on from a share of a segment.
P heading(const PathSeg& segment, double share);

std::optional<Path> from_geom(const Geom& geom);
/// Also ellipses and splines, as many short lines; with `places`, longer ones elsewhere.
std::optional<Path> from_geom_sampled(const Geom& geom, std::span<const BBox> places = {});
inline std::optional<Path> from_entity(const Entity& entity) { return from_geom(entity.geom); }
inline std::optional<Path> from_entity_sampled(const Entity& entity,
                                               std::span<const BBox> places = {}) {
    return from_geom_sampled(entity.geom, places);
}
/// A line, arc, circle or polyline; nothing when every segment has no length.
std::optional<Geom> to_geom(const Path& path);
/// The same in an entity's place: a wide polyline stays one, since neither line nor
/// arc would show its width.
std::optional<Geom> to_geom(const Path& path, const Entity& like);
/// A polyline even where one line or arc would do; a whole circle becomes two arcs.
std::optional<Pline> to_polyline(const Path& path);
std::vector<Geom> collect_geoms(const std::vector<Path>& paths, const Entity& like);

Path reversed(const Path& path);
std::vector<PathSeg> reversed_segments(std::span<const PathSeg> segments);
double length(std::span<const PathSeg> segments);
bool start_is_nearer(const Path& path, P point);

/// How many equal steps end on a way of that length: before its end, or also right there.
/// A millionth of a step more or less doesn't count.
enum class StepToEnd { Counts, LeftOut };
double count_steps(double length, double step, StepToEnd last);

/// What cannot be told from the end of a segment (`geom::closeness`) is exactly
/// there, in all of the following: compare such positions with 0 and `end()`.

/// Pairs (u1, u2) of shares along each segment. Segments that only touch, or cross
/// so flatly that they stay together for a while, meet once; those that run along
/// each other do not.
std::vector<std::pair<double, double>> segment_intersections(const PathSeg& s1, const PathSeg& s2);
/// Positions on p, in the order of its segments.
std::vector<double> intersection_params(const Path& p, const Path& q);
/// Whether a path also meets itself where it crosses or touches its own course, its corners
/// aside. Smooth ones reach a hair to both sides, unless all counts up to the corner.
enum class OwnSides { Cut, CutUpToCorners, Ignored };
/// Positions on p, ascending and each place once; the end of a closed path reads as its
/// start.
std::vector<double> cuts(const Path& p, const Path& edges, OwnSides own);
double nearest_param(std::span<const PathSeg> segments, P point);
/// Whether nothing lies between two positions.
bool is_one_place(const Path& path, double t1, double t2);
/// The open path from t1 to t2, on a closed path through its end when t1 > t2.
Path sub_path(const Path& path, double t1, double t2);
/// The path beside this one at a signed distance, positive to the left. Sides that have no room
/// there are left out. Nothing when no path is left, or more than one.
std::optional<Path> offset(const Path& path, double distance);

}  // namespace path
}  // namespace quv
