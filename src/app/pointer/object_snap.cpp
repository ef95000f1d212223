#include "app/pointer/object_snap.h"

#include <algorithm>

#include "app/pointer/best_snap.h"
#include "app/pointer/segments_near.h"
#include "display/tess/curves.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"

// Object snap works in three steps:
// 1. The objects whose outlines pass the pointer offer their ends, midpoints and other points.
// 2. The lines and arcs among them offer their intersections.
// 3. Other objects offer points away from their outlines, such as centres (snap_from_afar.cpp).
// `BestSnap` keeps the best of these points.
//
// Usually a point must be within the aperture, some pixels around the pointer. If the user has
// chosen a snap mode for the next point, an object under the pointer also offers points that lie
// farther away. So after "Midpoint", a click anywhere on a line gives its midpoint.
namespace quv {

const std::array<SnapMode, 14> object_snap_modes{{
    {"end", SnapKind::Endpoint, "Endpoint"},
    {"mid", SnapKind::Midpoint, "Midpoint"},
    {"cen", SnapKind::Center, "Center"},
    {"int", SnapKind::Intersection, "Intersection"},
    {"qua", SnapKind::Quadrant, "Quadrant"},
    {"nod", SnapKind::Node, "Node"},
    {"ins", SnapKind::Insertion, "Insertion"},
    {"per", SnapKind::Perpendicular, "Perpendicular"},
    {"tan", SnapKind::Tangent, "Tangent"},
    {"nea", SnapKind::Nearest, "Nearest"},
    {"gce", SnapKind::GeometricCenter, "Geometric Center"},
    {"ext", SnapKind::Extension, "Extension"},
    {"par", SnapKind::Parallel, "Parallel"},
    {"app", SnapKind::ApparentIntersection, "Apparent Intersection"},
}};

std::string_view snap_label(SnapKind kind) {
    const auto mode = std::ranges::find(object_snap_modes, kind, &SnapMode::kind);
    return mode == object_snap_modes.end() ? std::string_view() : mode->label;
}

namespace {

constexpr SnapModes crossings =
    mode_bit(SnapKind::Intersection) | mode_bit(SnapKind::ApparentIntersection);

/// A line, arc or circle near the pointer. It is an object of its own, or a side of an outline.
struct SnapCurve {
    PathSeg path;
    bool of_wipeout = false;  // whether this is an edge of a wipeout
    /// For a side of a polyline: whether the vertex at its start or end doesn't look like a corner
    /// (`only_bends`). Such a polyline probably stands for a curve.
    bool bends_at_start = false, bends_at_end = false;
    double half_width = 0;

    /// Returns the rank of points on this curve. Edges of wipeouts are `Faint`, as users don't see
    /// them. Often they run along a visible line.
    Rank rank() const { return of_wipeout ? Rank::Faint : Rank::Usual; }
    Rank start() const { return bends_at_start ? Rank::Faint : rank(); }
    Rank middle() const { return bends_at_start || bends_at_end ? Rank::Faint : rank(); }
    Rank end() const { return bends_at_end ? Rank::Faint : rank(); }
};

/// Whether a vertex of a polyline doesn't look like a corner. This is so if both sides at the
/// vertex are shorter than `short_side`, and the direction changes by less than 15° between them.
/// Then the polyline probably stands for a curve.
bool only_bends(const Pline& pline, std::size_t vertex, double short_side) {
    constexpr double steepest = 0.27;  // tangent of 15°: a larger change of direction is a corner
    const std::size_t count = pline.segment_count(), points = pline.pts.size();
    if (!pline.closed && (vertex == 0 || vertex == count)) return false;
    const std::size_t before = (vertex + count - 1) % count, after = vertex % count;
    const P from = pline.pts[before], at = pline.pts[after], to = pline.pts[(after + 1) % points];
    const auto is_short = [&](P a, P b, double bulge) {
        if (dot(b - a, b - a) >= short_side * short_side) return false;
        return bulge == 0 || path::bulge_segment(a, b, bulge).length() < short_side;
    };
    const double one = pline.bulge(before), other = pline.bulge(after);
    if (!is_short(from, at, one) || !is_short(at, to, other)) return false;
    // Returns the direction that a side of the polyline has at the vertex. `chord` runs from the
    // start of the side to its end. If the side is an arc, its direction at the vertex differs from
    // the chord by half of the arc's sweep.
    const auto turned = [](P chord, double bulge) {
        return chord * (1 - bulge * bulge) + left_of(chord) * (2 * bulge);
    };
    const P arrives = turned(at - from, one), leaves = turned(to - at, -other);
    return std::abs(cross(arrives, leaves)) < steepest * dot(arrives, leaves);
}

/// Finds the best snap point of the objects near the pointer.
class PointsNearby : public BestSnap {
  public:
    explicit PointsNearby(const SnapQuestion& question)
        : PointsNearby(question, question.aperture) {}
    /// `reach` is the distance from the pointer within which lines and arcs are considered.
    PointsNearby(const SnapQuestion& question, double reach) : BestSnap(question), reach_(reach) {}

    void visit(const Entity& entity) {
        if (const auto line = geom::construction_line(entity)) return construction_line(*line);
        // A wide polyline is under the pointer wherever its width covers the pointer.
        half_width_ = q_.chosen && entity.as<Pline>() ? tess::half_width(entity.props) : 0;
        std::visit(*this, entity.geom);
    }
    /// Offers the intersections of the lines and arcs near the pointer. To be called after `visit`
    /// was called for all objects near the pointer.
    void offer_crossings() {
        // Each curve is compared with each other one, so their number has to be limited. Users
        // couldn't tell the intersections of more curves apart.
        constexpr std::size_t most_curves = 48;
        keep_nearest(most_curves);
        cross_with_first(most_curves);
    }
    /// Offers the intersections of the curves under the pointer with all curves that `visit` has
    /// found, even if the intersections are far from the pointer.
    void offer_far_crossings() {
        constexpr std::size_t most_curves = 5000, most_under_pointer = 4;
        keep_nearest(most_curves);
        const auto end = passing_.begin() + std::min(most_under_pointer, passing_.size());
        std::ranges::partial_sort(passing_, end, {}, Nearness{*this});
        const auto is_under = [&](const SnapCurve& curve) { return away(curve) <= q_.aperture; };
        cross_with_first(std::find_if_not(passing_.begin(), end, is_under) - passing_.begin());
    }
    const std::vector<SnapCurve>& passing() const { return passing_; }

    void operator()(const Line& line) { straight({PathSeg::line(line.a, line.b)}); }
    void operator()(const Circle& circle) {
        around({PathSeg::around(circle.c, circle.r, 0, 2 * pi)});
    }
    void operator()(const Arc& arc) {
        open_arc({PathSeg::around(arc.c, arc.r, arc.a1, sweep_between(arc.a1, arc.a2))});
    }
    void operator()(const Pline& pline) {
        if (pline.pts.size() == 1) offer(SnapKind::Endpoint, pline.pts[0]);
        bool under_pointer = false;
        // Two sides meet at each vertex, and both need to know whether the vertex looks like a
        // corner. So the answer for the end of one side is kept for the start of the next one:
        // `bends_there` is the answer, and `known` the index of the vertex.
        std::size_t known = pline.segment_count() + 1;
        bool bends_there = false;
        for_each_segment_near(
            pline, q_.pointer, reach_ + half_width_, [&](const PathSeg& path, std::size_t i) {
                const bool bends = i == known ? bends_there : only_bends(pline, i, q_.aperture);
                bends_there = only_bends(pline, known = i + 1, q_.aperture);
                const SnapCurve side{path, false, bends, bends_there, half_width_};
                path.arc ? open_arc(side) : straight(side);
                under_pointer = under_pointer || is_under_pointer(side);
            });
        if (!under_pointer || !wants(SnapKind::GeometricCenter)) return;
        if (const auto center = area_center(pline))
            offer(SnapKind::GeometricCenter, *center, {.under_pointer = true});
    }
    void operator()(const Ellipse& ellipse) {
        const double sweep =
            ellipse.full() ? 2 * pi : full_turn_remainder(*ellipse.a2 - *ellipse.a1);
        const bool whole = ellipse.full() || sweep <= 1e-12;
        const P x = at_angle(ellipse.rot) * ellipse.rx,
                y = left_of(at_angle(ellipse.rot)) * ellipse.ry;
        const auto at = [&](double t) { return ellipse.c + x * std::cos(t) + y * std::sin(t); };
        const auto holds = [&](double t) {
            return whole || full_turn_remainder(t - *ellipse.a1) <= sweep + 1e-9;
        };
        const P to = q_.pointer - ellipse.c;
        const Offer own{.under_pointer = holds(std::atan2(dot(to, y) * ellipse.rx * ellipse.rx,
                                                          dot(to, x) * ellipse.ry * ellipse.ry))};
        offer(SnapKind::Center, ellipse.c, own);
        for (int i = 0; i < 4; ++i) {
            if (holds(i * pi / 2)) offer(SnapKind::Quadrant, at(i * pi / 2), own);
        }
        if (whole) return;
        offer(SnapKind::Endpoint, at(*ellipse.a1), own);
        offer(SnapKind::Endpoint, at(*ellipse.a2), own);
    }
    // Texts and references are only visited if they lie under the pointer.
    void operator()(const Text& text) {
        offer(SnapKind::Insertion, text.p, {.under_pointer = true});
    }
    void operator()(const Insert& insert) {
        offer(SnapKind::Insertion, insert.p, {.under_pointer = true});
    }
    void operator()(const Point& point) { offer(SnapKind::Node, point.p); }
    void operator()(const Donut& donut) {
        const double away = distance(q_.pointer, donut.c);
        const bool on_ring = away >= donut.ri - q_.aperture && away <= donut.ro + q_.aperture;
        offer(SnapKind::Center, donut.c, {.under_pointer = on_ring});
    }
    void operator()(const Solid& solid) {
        const Points& p = solid.pts;
        if (p.size() != 4) return chain(p, true);
        const P around[] = {p[0], p[1], p[3], p[2]};  // corners are stored in two rows
        chain(around, true);
    }
    void operator()(const Wipeout& wipeout) { chain(wipeout.pts, true, true); }
    void operator()(const Leader& leader) { chain(leader.pts, false); }
    void operator()(const Shared<Dim>& dim) {
        for (const P* p : geom::dim_points(*dim)) {
            if (p != &dim->loc) offer(SnapKind::Node, *p);
        }
    }
    void operator()(const Spline&) {}
    void operator()(const Shared<Hatch>&) {}
    void operator()(const Shared<Table>&) {}
    void operator()(const Other&) {}

  private:
    template <class List>
    void chain(const List& points, bool closed, bool of_wipeout = false) {
        const std::size_t count = std::size(points);
        const auto side = [&](P a, P b) { straight({PathSeg::line(a, b), of_wipeout}); };
        for (std::size_t i = 1; i < count; ++i) side(points[i - 1], points[i]);
        if (closed && count > 2) side(points[count - 1], points[0]);
    }

    void straight(const SnapCurve& line) {
        const P a = line.path.a, b = line.path.b, way = b - a;
        const double square = dot(way, way);
        const double share =
            square < 1e-18 ? 0 : std::clamp(dot(q_.pointer - a, way) / square, 0.0, 1.0);
        const P nearest = a + way * share;
        if (distance(nearest, q_.pointer) > reach_ + line.half_width) return;
        offer_ends(line, true);
        offer(SnapKind::Nearest, nearest, {line.rank(), true});
        if (q_.base && square > 1e-24) {
            const double foot = dot(*q_.base - a, way) / square;
            if (foot >= -1e-9 && foot <= 1 + 1e-9)
                offer(SnapKind::Perpendicular, a + way * foot, {line.rank(), true});
        }
        note_passing(line);
    }

    void open_arc(const SnapCurve& arc) {
        offer_ends(arc, is_under_pointer(arc));
        around(arc);
    }
    void offer_ends(const SnapCurve& curve, bool under_pointer) {
        offer(SnapKind::Endpoint, curve.path.first(), {curve.start(), under_pointer});
        offer(SnapKind::Endpoint, curve.path.last(), {curve.end(), under_pointer});
        offer(SnapKind::Midpoint, curve.path.at(0.5), {curve.middle(), under_pointer});
    }

    /// Offers the snap points that both arcs and whole circles have, such as the centre.
    void around(const SnapCurve& curve) {
        const PathSeg& arc = curve.path;
        const Offer own{.under_pointer = is_under_pointer(curve)};
        offer(SnapKind::Center, arc.c, own);
        const double away = distance(q_.pointer, arc.c);
        if (!(std::abs(away - arc.r) <= reach_ + curve.half_width)) return;
        const auto offer_at = [&](SnapKind kind, double angle) {
            if (holds(arc, angle)) offer(kind, arc.c + at_angle(angle) * arc.r, own);
        };
        for (int i = 0; i < 4; ++i) offer_at(SnapKind::Quadrant, i * pi / 2);
        if (away > 1e-12) offer_at(SnapKind::Nearest, direction(q_.pointer - arc.c));
        if (const double far = q_.base ? distance(*q_.base, arc.c) : 0; far > 1e-12) {
            const double towards = direction(*q_.base - arc.c);
            offer_at(SnapKind::Perpendicular, towards);
            offer_at(SnapKind::Perpendicular, towards + pi);
            if (far > arc.r) {
                const double side = std::acos(arc.r / far);
                offer_at(SnapKind::Tangent, towards + side);
                offer_at(SnapKind::Tangent, towards - side);
            }
        }
        note_passing(curve);
    }
    static bool holds(const PathSeg& arc, double angle) {
        const double sweep = std::abs(arc.sweep);
        const double start = arc.sweep < 0 ? arc.start + arc.sweep : arc.start;
        const double way = full_turn_remainder(angle - start);
        return way <= sweep + 1e-9 || way >= 2 * pi - 1e-9;
    }

    void construction_line(const geom::ConstructionLine& line) {
        double along = dot(q_.pointer - line.origin, line.direction);
        if (line.ray) along = std::max(along, 0.0);
        const P nearest = line.origin + line.direction * along;
        if (distance(nearest, q_.pointer) > reach_) return;
        const Offer own{.under_pointer = true};
        if (line.ray) offer(SnapKind::Endpoint, line.origin, own);
        offer(SnapKind::Nearest, nearest);
        if (q_.base) {
            const double foot = dot(*q_.base - line.origin, line.direction);
            if (!line.ray || foot >= 0)
                offer(SnapKind::Perpendicular, line.origin + line.direction * foot, own);
        }
        // Intersections away from the pointer don't count. So only a short piece of the endless
        // line near the pointer is stored.
        const double first = along - 2 * reach_, last = along + 2 * reach_;
        note_passing(
            {PathSeg::line(line.origin + line.direction * (line.ray ? std::max(first, 0.0) : first),
                           line.origin + line.direction * last)});
    }

    double away(const SnapCurve& curve) const {
        const PathSeg& path = curve.path;
        const double to_middle =
            path.arc ? distance(q_.pointer, path.at(path::nearest_param({&path, 1}, q_.pointer)))
                     : geom::distance_to_segment(q_.pointer, path.a, path.b);
        return std::max(to_middle - curve.half_width, 0.0);
    }
    /// Whether a curve is under the pointer. This matters only if the user has chosen a snap mode
    /// for this point, so the result is always false otherwise.
    bool is_under_pointer(const SnapCurve& curve) const {
        return q_.chosen && away(curve) <= q_.aperture;
    }

    /// Sorts curves by their distance from the pointer. Edges of wipeouts come last.
    struct Nearness {
        const PointsNearby& points;
        std::pair<Rank, double> operator()(const SnapCurve& curve) const {
            return {curve.rank(), points.away(curve)};
        }
    };

    void note_passing(const SnapCurve& curve) {
        if (q_.modes & crossings) passing_.push_back(curve);
    }
    void keep_nearest(std::size_t most) {
        if (passing_.size() <= most) return;
        const auto end = passing_.begin() + static_cast<std::ptrdiff_t>(most);
        std::ranges::nth_element(passing_, end, {}, Nearness{*this});
        passing_.erase(end, passing_.end());
    }
    void cross_with_first(std::size_t count) {
        const SnapKind kind =
            wants(SnapKind::Intersection) ? SnapKind::Intersection : SnapKind::ApparentIntersection;
        for (std::size_t i = 0; i < passing_.size(); ++i) {
            for (std::size_t j = 0; j < std::min(i, count); ++j) {
                const SnapCurve &one = passing_[i], &other = passing_[j];
                for (const auto& [u, v] : path::segment_intersections(one.path, other.path)) {
                    const bool bends = (u == 1 && v == 0 && one.bends_at_end) ||
                                       (u == 0 && v == 1 && one.bends_at_start);
                    const Rank rank = bends ? Rank::Faint : std::max(one.rank(), other.rank());
                    offer(kind, one.path.at(u), {rank, true});
                }
            }
        }
    }

    double reach_, half_width_ = 0;
    std::vector<SnapCurve> passing_;
};

/// Offers end points for a new line that starts on an existing line, so that the new line is
/// perpendicular to the existing one. The new line starts at the last point that the user has
/// given. Its end is offered as near to the pointer as possible. If several existing lines pass
/// through the start, offers an end for each of them.
void offer_erected(BestSnap& best, const SnapQuestion& question, const ObjectsAround& objects) {
    const P base = *question.base;
    SnapQuestion there = question;
    there.pointer = base;
    there.modes = crossings;
    const double touch = question.aperture / 100;
    PointsNearby nearby(there, touch);
    objects(base, BBox::around(base, base).grown(touch), Sought::Outlines,
            [&](const Entity& entity) { nearby.visit(entity); });
    for (const SnapCurve& curve : nearby.passing()) {
        if (curve.path.arc || curve.middle() != Rank::Usual) continue;
        const P up = left_of(curve.path.b - curve.path.a);
        if (!(dot(up, up) > 1e-20)) continue;
        const P foot = base + up * (dot(question.pointer - base, up) / dot(up, up));
        best.offer(SnapKind::Perpendicular, foot, {.rank = Rank::Erected, .from = base});
    }
}

/// Returns the best intersection of a curve under the pointer with another curve, anywhere in view.
std::optional<Snap> far_crossing(const SnapQuestion& question, const ObjectsAround& objects) {
    const BBox& view = question.visible;
    PointsNearby in_view(question, distance(view.min, view.max));
    objects(question.pointer, view, Sought::Boxes,
            [&](const Entity& entity) { in_view.visit(entity); });
    in_view.offer_far_crossings();
    return in_view.best();
}

}  // namespace

std::optional<Snap> object_snap(const SnapQuestion& question, const ObjectsAround& objects) {
    if (question.modes == 0) return {};
    PointsNearby nearby(question);
    const P pointer = question.pointer;
    const BBox near = BBox::around(pointer, pointer).grown(question.aperture);
    objects(pointer, near, Sought::Outlines, [&](const Entity& entity) { nearby.visit(entity); });
    if (question.modes & crossings) {
        nearby.offer_crossings();
        if (question.chosen && !nearby.best()) return far_crossing(question, objects);
    }
    if (question.chosen && question.base && nearby.wants(SnapKind::Perpendicular))
        offer_erected(nearby, question, objects);
    offer_from_afar(nearby, question, objects);
    return nearby.best();
}

}  // namespace quv
