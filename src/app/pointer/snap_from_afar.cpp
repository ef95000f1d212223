/*
 * Looks for snap points that can be far from the outline they belong to: centroids of closed
 * polylines, centres and insertion points, and points on extended or parallel lines.
 * `offer_from_afar` queries `objects` up to three times, once for each group of snap kinds that is
 * wanted, and one `PointsFromAfar` turns the entities into offers to `BestSnap`. The queries share
 * a single budget of polyline segments, so what the centroids use up is gone when centres and
 * courses are looked for.
 */
#include <algorithm>

#include "app/pointer/best_snap.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"
#include "model/geometry/path.h"

// Finds the points of object snap that lie away from the outlines of objects, such as centres.
namespace quv {

// Sums signed areas and their moments: a triangle from the first point to each segment, plus the
// cap between arc and chord where a segment is bent. A clockwise outline makes both sums negative,
// and the final division cancels the sign. Two points are enough, because two arcs can enclose an
// area.
std::optional<P> area_center(const Pline& pline) {
    if (!pline.closed || pline.pts.size() < 2) return {};
    const P origin = pline.pts[0];  // avoids rounding errors at large coordinates
    double area = 0;
    P moment;
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        const P a = pline.pts[i] - origin, b = pline.pts[(i + 1) % pline.pts.size()] - origin;
        const double triangle = cross(a, b) / 2;
        area += triangle;
        moment = moment + (a + b) * (triangle / 3);
        const double bulge = pline.bulge(i);
        // A straight segment has no cap, and its sine of 0 would lead to a division by zero below.
        if (std::abs(bulge) < 1e-9) continue;
        // `cap` is the area between the arc and its chord, and `middle` the centroid of this area.
        const P chord = b - a;
        const double sine = 2 * bulge / (1 + bulge * bulge);  // sine of half the sweep
        const double rest =
            4 * std::atan(bulge) - 2 * sine * (1 - bulge * bulge) / (1 + bulge * bulge);
        // This is r²/2 · (sweep − sin(sweep)), with the sign of the bulge. For a bulge of 1 and a
        // chord of 2, `sine` is 1, `rest` is π and `cap` is π/2, which is half a unit circle.
        const double cap = dot(chord, chord) / (8 * sine * sine) * rest;
        // Two equal points give a chord of length 0 and no cap, by which the next step would
        // divide.
        if (cap == 0) continue;
        const P middle =
            path::arc_center(a, b, bulge) - left_of(chord) * (dot(chord, chord) / (12 * cap));
        area += cap;
        moment = moment + middle * cap;
    }
    // Either nothing is enclosed, or the signed parts cancel out, as in a symmetric figure of
    // eight.
    if (std::abs(area) <= 1e-15) return {};
    return origin + moment * (1 / area);
}

namespace {

/// Offers snap points that lie away from the outlines of objects.
class PointsFromAfar {
  public:
    PointsFromAfar(const SnapQuestion& question, BestSnap& best) : q_(question), best_(best) {}

    /// Offers the centroid of a closed polyline.
    void offer_area_center(const Entity& entity) {
        const Pline* pline = entity.as<Pline>();
        // A part of the outline would give a wrong centroid, so a polyline that exceeds the
        // remaining room is dropped. It uses up that room all the same.
        if (!pline || !pline->closed || take_room(*pline) < pline->segment_count()) return;
        if (const auto center = area_center(*pline)) {
            best_.offer(SnapKind::GeometricCenter, *center);
        }
    }
    /// Offers the centre or the insertion point of an object as a snap point.
    void offer_centers(const Entity& entity) {
        if (const Arc* arc = entity.as<Arc>()) {
            best_.offer(SnapKind::Center, arc->c);
        } else if (const Circle* circle = entity.as<Circle>()) {
            best_.offer(SnapKind::Center, circle->c);
        } else if (const Ellipse* ellipse = entity.as<Ellipse>()) {
            best_.offer(SnapKind::Center, ellipse->c);
        } else if (const Donut* donut = entity.as<Donut>()) {
            best_.offer(SnapKind::Center, donut->c);
        } else if (const Insert* insert = entity.as<Insert>()) {
            best_.offer(SnapKind::Insertion, insert->p);
        } else if (const Pline* pline = entity.as<Pline>()) {
            for_each_side(*pline, [&](P a, P b, double bulge) {
                if (std::abs(bulge) >= 1e-9)
                    best_.offer(SnapKind::Center, path::arc_center(a, b, bulge));
            });
        }
    }
    /// Offers points on the extensions of lines, and on parallels to them through the last point.
    void offer_courses(const Entity& entity) {
        if (const Line* line = entity.as<Line>()) {
            if (!geom::construction_line(entity)) straight(line->a, line->b);
        } else if (const Pline* pline = entity.as<Pline>()) {
            for_each_side(*pline, [&](P a, P b, double bulge) {
                if (std::abs(bulge) < 1e-9) straight(a, b);
            });
        }
    }

  private:
    std::size_t take_room(const Pline& pline) {
        // With 40,000 segments left, a polyline of 60,000 gets 40,000 and leaves nothing for later
        // ones.
        const std::size_t count = std::min(pline.segment_count(), room_);
        room_ -= count;
        return count;
    }
    template <class Visit>
    void for_each_side(const Pline& pline, const Visit& visit) {
        const std::size_t count = take_room(pline);
        for (std::size_t i = 0; i < count; ++i) {
            visit(pline.pts[i], pline.pts[i + 1 < pline.pts.size() ? i + 1 : 0], pline.bulge(i));
        }
    }

    void straight(P a, P b) {
        const P way = b - a;
        const double square = dot(way, way);
        // The negated comparison also turns away NaN, besides lines too short to have a direction.
        if (!(square > 1e-20)) return;
        // `off` is a distance times the length of `way`, so the aperture is scaled alike and no
        // root is needed. With an aperture of 0.5 and a length of 10, `reach` is 25; a pointer 0.4
        // away gives 4² = 16 and passes.
        const double reach = q_.aperture * q_.aperture * square;
        const auto passes = [&](P through) {
            const double off = cross(way, q_.pointer - through);
            return off * off <= reach;
        };
        if (best_.wants(SnapKind::Extension) && passes(a)) {
            // The share is 0 at `a` and 1 at `b`. Values between them lie on the line itself and
            // are no extension; 1.2 lies beyond `b`, which then becomes `from`.
            const double share = dot(q_.pointer - a, way) / square;
            if (share < 0 || share > 1) {
                best_.offer(SnapKind::Extension, a + way * share, {.from = share < 0 ? a : b});
            }
        }
        if (q_.base && best_.wants(SnapKind::Parallel) && passes(*q_.base)) {
            const P foot = *q_.base + way * (dot(q_.pointer - *q_.base, way) / square);
            best_.offer(SnapKind::Parallel, foot, {.from = q_.base});
        }
    }

    const SnapQuestion& q_;
    BestSnap& best_;
    std::size_t room_ = 100'000;  // how many segments of polylines may still be looked at
};

}  // namespace

void offer_from_afar(BestSnap& best, const SnapQuestion& question, const ObjectsAround& objects) {
    PointsFromAfar afar(question, best);
    const P pointer = question.pointer;
    const BBox near = BBox::around(pointer, pointer).grown(question.aperture);
    const BBox in_view = question.visible.grown(question.aperture);
    if (best.wants(SnapKind::GeometricCenter)) {
        objects(pointer, near, Sought::Boxes,
                [&](const Entity& entity) { afar.offer_area_center(entity); });
    }
    if (best.wants(SnapKind::Center) || best.wants(SnapKind::Insertion)) {
        objects(pointer, in_view, Sought::Centers,
                [&](const Entity& entity) { afar.offer_centers(entity); });
    }
    if (best.wants(SnapKind::Extension) || best.wants(SnapKind::Parallel)) {
        objects(pointer, in_view, Sought::Boxes,
                [&](const Entity& entity) { afar.offer_courses(entity); });
    }
}

}  // namespace quv
