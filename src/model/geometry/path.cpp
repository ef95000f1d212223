/*
 * Turns stored geometries into rows of line and arc segments and back, and does the basic work on
 * such rows: finding points, cutting out parts, reversing and measuring. Lines, arcs, circles and
 * polylines are converted exactly by `from_geom`, while ellipses and splines are sampled as short
 * lines. `to_geom` and `to_polyline` lead back, dropping segments without length. Positions are
 * split into a segment and a share of it by `locate`, on which `Path::at` and `sub_path` rely. The
 * functions share no state and leave their arguments unchanged.
 */
#include "model/geometry/path.h"

#include "base/numbers.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"
#include "model/stored_names.h"

namespace quv {
namespace {

struct Position {
    std::size_t segment;
    double share;
};

/// Divides a position on a path into the index of its segment and the share of the way along this
/// segment. Positions beyond an end of the path give this end. The path must have at least one
/// segment.
Position locate(std::size_t segments, double t) {
    t = std::clamp(t, 0.0, static_cast<double>(segments));
    // A whole number belongs to the segment that starts there, except at the path's end. With 3
    // segments, 2 gives segment 2 with share 0, while 3 gives segment 2 with share 1.
    const std::size_t i = std::min(saturate<std::size_t>(t), segments - 1);
    return {i, t - static_cast<double>(i)};
}

}  // namespace

P Path::at(double t) const {
    if (segs.empty()) return {};
    const Position place = locate(segs.size(), t);
    return segs[place.segment].at(place.share);
}

namespace path {
namespace {

Path from_points(std::span<const P> points, bool closed) {
    Path path;
    path.segs.reserve(points.size());
    for (std::size_t i = 1; i < points.size(); ++i) {
        // Equal neighbours would give a line without direction. If all points are equal, no
        // segment is left, and `from_geom_sampled` returns nothing. `points` itself must not be
        // empty, because its ends are compared below.
        if (points[i - 1] == points[i]) continue;
        path.segs.push_back(PathSeg::line(points[i - 1], points[i]));
    }
    path.closed = closed || geom::is_one_place(points.front(), points.back());
    return path;
}

// Works in runs of up to 64 chords. A run is first a single chord, and is divided finely only if
// its box meets one of `places`. A full ellipse has 8192 chords in 128 runs, a quarter has 2048 in
// 32.
Path sampled_ellipse(const Ellipse& ellipse, std::span<const BBox> places) {
    constexpr double full_ellipse_chords = 8192;
    constexpr std::size_t run = 64;
    const double start = ellipse.a1 ? *ellipse.a1 : 0;
    const double sweep = ellipse.full() ? 2 * pi : sweep_between(*ellipse.a1, *ellipse.a2);
    const auto chords = saturate<std::size_t>(
        std::max(std::ceil(sweep / (2 * pi) * full_ellipse_chords), double{run}));
    const double step = sweep / static_cast<double>(chords);
    std::vector<P> points{geom::ellipse_points(ellipse, start, 0, 1).front()};
    for (std::size_t first = 0; first < chords; first += run) {
        const std::size_t count = std::min(run, chords - first);
        const double from = start + static_cast<double>(first) * step;
        const double turn = static_cast<double>(count) * step;
        std::vector<P> part = geom::ellipse_points(ellipse, from, turn, 1);
        // An upper limit for how far the curve can leave the run's single chord. For a run of a
        // full ellipse, `turn` is about 0.049, which gives 0.0003 of the larger radius. Without
        // this margin, a box that only the bulging curve reaches would be missed.
        const double beside = std::max(ellipse.rx, ellipse.ry) * turn * turn / 8;
        const BBox box = BBox::around(part[0], part[1]).grown(beside);
        const auto meets = [&](const BBox& place) { return place.meets(box); };
        if (places.empty() || std::ranges::any_of(places, meets))
            part = geom::ellipse_points(ellipse, from, turn, count);
        // The first point of a run is the last one of the run before, so it is left out.
        points.insert(points.end(), part.begin() + 1, part.end());
    }
    return from_points(points, sweep == 2 * pi);
}

std::optional<Path> sampled(const Geom& geom, std::span<const BBox> places) {
    if (const auto* ellipse = std::get_if<Ellipse>(&geom)) return sampled_ellipse(*ellipse, places);
    const auto* spline = std::get_if<Spline>(&geom);
    if (!spline || spline->pts.empty()) return {};
    return from_points(geom::fine_spline_points(*spline, places), false);
}

/// Returns the part of a segment between two positions, which are shares of its length: 0.5 is the
/// middle.
PathSeg part(const PathSeg& segment, double from, double to) {
    // For an arc, the shares may exceed 1: `sub_path` uses this to lead past the point where a
    // circle begins.
    if (!segment.arc) return PathSeg::line(segment.at(from), segment.at(to));
    return PathSeg::around(segment.c, segment.r, segment.start + from * segment.sweep,
                           (to - from) * segment.sweep);
}

bool is_full_turn(const PathSeg& segment) {
    return segment.arc && std::abs(std::abs(segment.sweep) - 2 * pi) < 1e-9;
}

}  // namespace

PathSeg bulge_segment(P a, P b, double bulge) {
    // A bulge near 0 would put the centre extremely far away, and vertices at the same place don't
    // define an arc. A straight line replaces both.
    if (!std::isfinite(bulge) || std::abs(bulge) < 1e-9 || distance(a, b) < 1e-9) {
        return PathSeg::line(a, b);
    }
    const P center = arc_center(a, b, bulge);
    // The bulge is the tangent of a quarter of the sweep. From (0, 0) to (2, 0), a bulge of 1
    // gives the centre (1, 0), the radius 1 and a counterclockwise half turn.
    return PathSeg::around(center, distance(center, a), direction(a - center),
                           4 * std::atan(bulge));
}

PathSeg segment(const Pline& pline, std::size_t index) {
    // After the last vertex comes the first one, which gives the closing side of a closed
    // polyline.
    const std::size_t next = index + 1 < pline.pts.size() ? index + 1 : 0;
    return bulge_segment(pline.pts[index], pline.pts[next], pline.bulge(index));
}

Geom segment_geom(const PathSeg& segment) {
    if (!segment.arc) return Line{segment.a, segment.b};
    const double start = full_turn_remainder(segment.start);
    const double end = full_turn_remainder(segment.start + segment.sweep);
    // An `Arc` stores no direction and runs counterclockwise, so a clockwise segment swaps its
    // ends: a start of 90° with a sweep of -90° becomes an arc from 0° to 90°.
    return segment.sweep < 0 ? Arc{segment.c, segment.r, end, start}
                             : Arc{segment.c, segment.r, start, end};
}

BBox bounds(const PathSeg& segment) {
    BBox box = BBox::around(segment.first(), segment.last());
    if (!segment.arc) return box;
    const double low = std::min(segment.start, segment.start + segment.sweep);
    const double high = low + std::min(std::abs(segment.sweep), 2 * pi);
    // Besides its ends, an arc can reach furthest only where its angle is a multiple of 90°. From
    // 1 to 3 radians, the first such angle is 1.57, and the next, 3.14, is already too far. Four
    // candidates are enough for a full turn.
    const double first_quadrant = std::ceil(low / (pi / 2));
    for (int i = 0; i < 4; ++i) {
        const double angle = (first_quadrant + i) * (pi / 2);
        if (angle <= high) box.add(segment.c + at_angle(angle) * segment.r);
    }
    return box;
}

P heading(const PathSeg& segment, double share) {
    if (!segment.arc) return unit_towards(segment.a, segment.b);
    return left_of(at_angle(segment.start + share * segment.sweep)) * (segment.sweep < 0 ? -1 : 1);
}

std::optional<Path> from_geom(const Geom& geom) {
    if (const auto* g = std::get_if<Line>(&geom)) return Path{{PathSeg::line(g->a, g->b)}, false};
    if (const auto* g = std::get_if<Circle>(&geom)) {
        return Path{{PathSeg::around(g->c, g->r, 0, 2 * pi)}, true};
    }
    if (const auto* g = std::get_if<Arc>(&geom)) {
        return Path{{PathSeg::around(g->c, g->r, g->a1, sweep_between(g->a1, g->a2))}, false};
    }
    const auto* pline = std::get_if<Pline>(&geom);
    if (!pline || pline->pts.size() < 2) return {};
    // Sides without length are kept, so segment i of the path is side i of the polyline.
    Path path{{}, pline->closed};
    path.segs.reserve(pline->segment_count());
    for (std::size_t i = 0; i < pline->segment_count(); ++i)
        path.segs.push_back(segment(*pline, i));
    return path;
}

std::optional<Path> from_geom_sampled(const Geom& geom, std::span<const BBox> places) {
    auto path = from_geom(geom);
    if (!path) path = sampled(geom, places);
    if (path && path->segs.empty()) return {};
    return path;
}

std::optional<Geom> to_geom(const Path& path) {
    const auto has_length = [](const PathSeg& s) { return s.length() > 1e-12; };
    const auto first = std::ranges::find_if(path.segs, has_length);
    if (first == path.segs.end()) return {};
    if (std::find_if(first + 1, path.segs.end(), has_length) != path.segs.end()) {
        return to_polyline(path);
    }
    if (path.closed && is_full_turn(*first)) return Circle{first->c, first->r};
    return segment_geom(*first);
}

std::optional<Geom> to_geom(const Path& path, const Entity& like) {
    const bool wide = like.as<Pline>() && like.props.number(stored::constant_width).value_or(0) > 0;
    return wide ? to_polyline(path) : to_geom(path);
}

std::optional<Pline> to_polyline(const Path& path) {
    std::vector<PathSeg> segs;
    for (const PathSeg& s : path.segs) {
        // A full turn begins and ends at the same vertex, which no single bulge can describe. Each
        // half has a bulge of 1 or -1.
        if (is_full_turn(s)) {
            segs.push_back(part(s, 0, 0.5));
            segs.push_back(part(s, 0.5, 1));
        } else if (s.length() > 1e-12) {
            segs.push_back(s);
        }
    }
    if (segs.empty()) return {};

    std::vector<P> points;
    std::vector<double> bulges;
    for (std::size_t i = 0; i < segs.size(); ++i) {
        // A line stores its ends exactly, while those of an arc are calculated. So the vertex
        // between a line and an arc is taken from the line.
        const PathSeg& before = segs[i > 0 ? i - 1 : segs.size() - 1];
        // On an open path, nothing comes before the first segment, although `before` then refers
        // to the last one.
        const bool exact_before = !before.arc && (i > 0 || path.closed);
        points.push_back(segs[i].arc && exact_before ? before.b : segs[i].first());
        bulges.push_back(segs[i].arc ? std::tan(segs[i].sweep / 4) : 0);
    }
    // An open path needs one more vertex than it has segments. Its bulge of 0 keeps both lists
    // equally long.
    if (!path.closed) {
        points.push_back(segs.back().last());
        bulges.push_back(0);
    }
    if (std::ranges::all_of(bulges, [](double b) { return b == 0; })) bulges.clear();
    return Pline{points, bulges, path.closed};
}

std::vector<Geom> collect_geoms(const std::vector<Path>& paths, const Entity& like) {
    std::vector<Geom> geoms;
    for (const Path& path : paths) {
        // Paths without length are skipped, so the result can be shorter than `paths`, and indices
        // need not match.
        if (auto geom = to_geom(path, like)) geoms.push_back(std::move(*geom));
    }
    return geoms;
}

std::vector<PathSeg> reversed_segments(std::span<const PathSeg> segments) {
    std::vector<PathSeg> backwards(segments.rbegin(), segments.rend());
    for (PathSeg& s : backwards) {
        // Lines use only `a` and `b`, arcs only the angles, so both kinds can be treated alike. An
        // arc from 0° with a sweep of 90° then starts at 90° and sweeps -90°.
        std::swap(s.a, s.b);
        s.start += s.sweep;
        s.sweep = -s.sweep;
    }
    return backwards;
}

Path reversed(const Path& path) { return {reversed_segments(path.segs), path.closed}; }

double length(std::span<const PathSeg> segments) {
    double total = 0;
    for (const PathSeg& s : segments) total += s.length();
    return total;
}

bool start_is_nearer(const Path& path, P point) {
    return distance(point, path.at(0)) < distance(point, path.at(path.end()));
}

double count_steps(double length, double step, StepToEnd last) {
    constexpr double unseen = 1e-6;
    if (last == StepToEnd::Counts) return std::floor(length / step + unseen);
    // For a length of 6 and a step of 2, this is 3 - 1 = 2, for a length of 5 also 3 - 1 = 2. The
    // maximum prevents -1 for a length of 0.
    return std::max(std::ceil(length / step - unseen) - 1, 0.0);
}

Path sub_path(const Path& path, double t1, double t2) {
    if (path.segs.empty()) return {};
    if (path.closed && t1 > t2 + 1e-12) {
        // On a circle, the result is a single arc, even if it leads through the point where the
        // circle begins.
        if (path.segs.size() == 1) {
            // From 0.75 to 0.25, the arc runs from share 0.75 to 1.25.
            const double from = std::min(t1, 1.0), to = 1 + std::max(t2, 0.0);
            return {{part(path.segs.front(), from, to)}, false};
        }
        Path piece = sub_path(path, t1, path.end());
        const Path rest = sub_path(path, 0, t2);
        piece.segs.insert(piece.segs.end(), rest.segs.begin(), rest.segs.end());
        return piece;
    }
    const Position from = locate(path.segs.size(), t1), to = locate(path.segs.size(), t2);
    Path piece;
    for (std::size_t i = from.segment; i <= to.segment; ++i) {
        const double start = i == from.segment ? from.share : 0;
        const double end = i == to.segment ? to.share : 1;
        // Drops empty pieces, as when t2 is exactly a corner: from 1 to 2 gives segment 1 whole
        // and nothing of segment 2. Equal positions give a path without segments.
        if (end - start > 1e-12) piece.segs.push_back(part(path.segs[i], start, end));
    }
    return piece;
}

}  // namespace path
}  // namespace quv
