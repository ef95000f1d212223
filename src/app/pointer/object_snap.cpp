#include "app/pointer/object_snap.h"

#include <algorithm>

#include "app/pointer/segments_near.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"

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

constexpr SnapModes sliding =
    mode_bit(SnapKind::Nearest) | mode_bit(SnapKind::Extension) | mode_bit(SnapKind::Parallel);
constexpr SnapModes beyond_ends = mode_bit(SnapKind::Extension) | mode_bit(SnapKind::Parallel);
constexpr SnapModes crossings =
    mode_bit(SnapKind::Intersection) | mode_bit(SnapKind::ApparentIntersection);

/// Keeps the best point of all that it is offered.
class BestSnap {
  public:
    explicit BestSnap(const SnapQuestion& question) : q_(question) {}

    bool wants(SnapKind kind) const { return (q_.modes & mode_bit(kind)) != 0; }
    void offer(SnapKind kind, P at, std::optional<P> from = {}) {
        if (!wants(kind)) return;
        const double away = distance(at, q_.pointer);
        if (!(away <= q_.aperture)) return;
        // Ends are meant more often than what lies beside them. Points that slide
        // along a line are always near, so they must not cover those that stand.
        double score = away;
        if (kind == SnapKind::Endpoint) score -= 0.2 * q_.aperture;
        if (mode_bit(kind) & sliding) score += 0.5 * q_.aperture;
        if (best_ && score >= score_ - 1e-12) return;
        best_ = Snap{at, kind, from};
        score_ = score;
    }
    const std::optional<Snap>& best() const { return best_; }

  protected:
    const SnapQuestion& q_;

  private:
    std::optional<Snap> best_;
    double score_ = 0;
};

/// The middle of the area that a closed polyline encloses.
std::optional<P> area_center(const Pline& pline) {
    if (!pline.closed || pline.pts.size() < 2) return {};
    const P origin = pline.pts[0];  // keeps the digits of far-away drawings
    double area = 0;
    P moment;
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        const P a = pline.pts[i] - origin, b = pline.pts[(i + 1) % pline.pts.size()] - origin;
        const double triangle = cross(a, b) / 2;
        area += triangle;
        moment = moment + (a + b) * (triangle / 3);
        const double bulge = pline.bulge(i);
        if (std::abs(bulge) < 1e-9) continue;
        // What the arc adds to the chord's side, and its own middle.
        const P chord = b - a;
        const double sine = 2 * bulge / (1 + bulge * bulge);  // of half the sweep
        const double rest =
            4 * std::atan(bulge) - 2 * sine * (1 - bulge * bulge) / (1 + bulge * bulge);
        const double cap = dot(chord, chord) / (8 * sine * sine) * rest;
        if (cap == 0) continue;
        const P middle =
            path::arc_center(a, b, bulge) - left_of(chord) * (dot(chord, chord) / (12 * cap));
        area += cap;
        moment = moment + middle * cap;
    }
    if (std::abs(area) <= 1e-15) return {};
    return origin + moment * (1 / area);
}

/// What objects at the pointer offer.
class PointsNearby : public BestSnap {
  public:
    explicit PointsNearby(const SnapQuestion& question) : BestSnap(question) {}

    void visit(const Entity& entity) {
        if (const auto line = geom::construction_line(entity)) return construction_line(*line);
        std::visit(*this, entity.geom);
    }
    /// Last, since it needs all lines that pass.
    void offer_crossings() {
        const SnapKind kind =
            wants(SnapKind::Intersection) ? SnapKind::Intersection : SnapKind::ApparentIntersection;
        keep_nearest_curves();
        for (std::size_t i = 0; i < passing_.size(); ++i) {
            for (std::size_t j = 0; j < i; ++j) {
                const PathSeg& one = passing_[i];
                for (const auto& [u, v] : path::segment_intersections(one, passing_[j])) {
                    offer(kind, one.at(u));
                }
            }
        }
    }

    void operator()(const Line& line) { straight(line.a, line.b); }
    void operator()(const Circle& circle) {
        around(PathSeg::around(circle.c, circle.r, 0, 2 * pi));
    }
    void operator()(const Arc& arc) {
        open_arc(PathSeg::around(arc.c, arc.r, arc.a1, sweep_between(arc.a1, arc.a2)));
    }
    void operator()(const Pline& pline) {
        if (pline.pts.size() == 1) offer(SnapKind::Endpoint, pline.pts[0]);
        for_each_segment_near(pline, q_.pointer, q_.aperture, [&](const PathSeg& segment) {
            segment.arc ? open_arc(segment) : straight(segment.a, segment.b);
        });
    }
    void operator()(const Ellipse& ellipse) {
        offer(SnapKind::Center, ellipse.c);
        const double sweep =
            ellipse.full() ? 2 * pi : full_turn_remainder(*ellipse.a2 - *ellipse.a1);
        const bool whole = ellipse.full() || sweep <= 1e-12;
        const P x = at_angle(ellipse.rot) * ellipse.rx,
                y = left_of(at_angle(ellipse.rot)) * ellipse.ry;
        const auto at = [&](double t) { return ellipse.c + x * std::cos(t) + y * std::sin(t); };
        for (int i = 0; i < 4; ++i) {
            const double t = i * pi / 2;
            if (whole || full_turn_remainder(t - *ellipse.a1) <= sweep + 1e-9) {
                offer(SnapKind::Quadrant, at(t));
            }
        }
        if (whole) return;
        offer(SnapKind::Endpoint, at(*ellipse.a1));
        offer(SnapKind::Endpoint, at(*ellipse.a2));
    }
    void operator()(const Text& text) { offer(SnapKind::Insertion, text.p); }
    void operator()(const Insert& insert) { offer(SnapKind::Insertion, insert.p); }
    void operator()(const Point& point) { offer(SnapKind::Node, point.p); }
    void operator()(const Donut& donut) { offer(SnapKind::Center, donut.c); }
    void operator()(const Solid& solid) {
        const Points& p = solid.pts;
        if (p.size() != 4) return chain(p, true);
        const P around[] = {p[0], p[1], p[3], p[2]};  // its corners stand in rows
        chain(around, true);
    }
    void operator()(const Wipeout& wipeout) { chain(wipeout.pts, true); }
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
    void chain(const List& points, bool closed) {
        const std::size_t count = std::size(points);
        for (std::size_t i = 1; i < count; ++i) straight(points[i - 1], points[i]);
        if (closed && count > 2) straight(points[count - 1], points[0]);
    }

    void straight(P a, P b) {
        const P way = b - a;
        const double square = dot(way, way);
        const double share =
            square < 1e-18 ? 0 : std::clamp(dot(q_.pointer - a, way) / square, 0.0, 1.0);
        const P nearest = a + way * share;
        if (distance(nearest, q_.pointer) > q_.aperture) return;
        offer(SnapKind::Endpoint, a);
        offer(SnapKind::Endpoint, b);
        offer(SnapKind::Midpoint, midpoint(a, b));
        offer(SnapKind::Nearest, nearest);
        if (q_.base && square > 1e-24) {
            const double foot = dot(*q_.base - a, way) / square;
            if (foot >= -1e-9 && foot <= 1 + 1e-9) offer(SnapKind::Perpendicular, a + way * foot);
        }
        note_passing(PathSeg::line(a, b));
    }

    void open_arc(const PathSeg& arc) {
        const P ends[] = {arc.first(), arc.last()};
        for (const P end : ends) offer(SnapKind::Endpoint, end);
        offer(SnapKind::Midpoint, arc.at(0.5));
        around(arc);
    }

    /// What arcs have in common with whole circles.
    void around(const PathSeg& arc) {
        offer(SnapKind::Center, arc.c);
        const double away = distance(q_.pointer, arc.c);
        if (!(std::abs(away - arc.r) <= q_.aperture)) return;
        const auto offer_at = [&](SnapKind kind, double angle) {
            if (holds(arc, angle)) offer(kind, arc.c + at_angle(angle) * arc.r);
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
        note_passing(arc);
    }
    static bool holds(const PathSeg& arc, double angle) {
        const double sweep = std::abs(arc.sweep);
        const double start = arc.sweep < 0 ? arc.start + arc.sweep : arc.start;
        const double way = full_turn_remainder(angle - start);
        return way <= sweep + 1e-9 || way >= 2 * pi - 1e-9;
    }

    void construction_line(const geom::ConstructionLine& line) {
        if (line.ray) offer(SnapKind::Endpoint, line.origin);
        double along = dot(q_.pointer - line.origin, line.direction);
        if (line.ray) along = std::max(along, 0.0);
        const P nearest = line.origin + line.direction * along;
        if (distance(nearest, q_.pointer) > q_.aperture) return;
        offer(SnapKind::Nearest, nearest);
        if (q_.base) {
            const double foot = dot(*q_.base - line.origin, line.direction);
            if (!line.ray || foot >= 0)
                offer(SnapKind::Perpendicular, line.origin + line.direction * foot);
        }
        // Only the part at the pointer can cross something there.
        const double first = along - 2 * q_.aperture, last = along + 2 * q_.aperture;
        note_passing(
            PathSeg::line(line.origin + line.direction * (line.ray ? std::max(first, 0.0) : first),
                          line.origin + line.direction * last));
    }

    void note_passing(const PathSeg& curve) {
        if (q_.modes & crossings) passing_.push_back(curve);
    }
    /// Every curve is compared with every other, and in a crowd nobody could tell
    /// the crossings apart.
    void keep_nearest_curves() {
        constexpr std::size_t most = 48;
        if (passing_.size() <= most) return;
        const auto away = [&](const PathSeg& curve) {
            return curve.arc ? std::abs(distance(q_.pointer, curve.c) - curve.r)
                             : geom::distance_to_segment(q_.pointer, curve.a, curve.b);
        };
        std::ranges::nth_element(passing_, passing_.begin() + most, {}, away);
        passing_.resize(most);
    }

    std::vector<PathSeg> passing_;
};

/// What objects offer away from their outlines.
class PointsFromAfar {
  public:
    PointsFromAfar(const SnapQuestion& question, BestSnap& best) : q_(question), best_(best) {}

    /// The middle of an area that holds the pointer.
    void offer_area_center(const Entity& entity) {
        const Pline* pline = entity.as<Pline>();
        if (!pline || !pline->closed || take_room(*pline) < pline->segment_count()) return;
        if (const auto center = area_center(*pline)) {
            best_.offer(SnapKind::GeometricCenter, *center);
        }
    }
    /// Points that may lie anywhere.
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
    /// Lines beyond their ends, and parallels.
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
        if (!(square > 1e-20)) return;
        const double reach = q_.aperture * q_.aperture * square;
        const auto passes = [&](P through) {
            const double off = cross(way, q_.pointer - through);
            return off * off <= reach;
        };
        if (best_.wants(SnapKind::Extension) && passes(a)) {
            const double share = dot(q_.pointer - a, way) / square;
            if (share < 0 || share > 1) {
                best_.offer(SnapKind::Extension, a + way * share, share < 0 ? a : b);
            }
        }
        if (q_.base && best_.wants(SnapKind::Parallel) && passes(*q_.base)) {
            const P foot = *q_.base + way * (dot(q_.pointer - *q_.base, way) / square);
            best_.offer(SnapKind::Parallel, foot, q_.base);
        }
    }

    const SnapQuestion& q_;
    BestSnap& best_;
    std::size_t room_ = 100'000;  // segments of polylines that are looked at
};

}  // namespace

std::optional<Snap> object_snap(const SnapQuestion& question, const ObjectsAround& objects) {
    if (question.modes == 0) return {};
    PointsNearby nearby(question);
    const P pointer = question.pointer;
    const BBox near = BBox::around(pointer, pointer).grown(question.aperture);
    objects(pointer, near, Sought::Outlines, [&](const Entity& entity) { nearby.visit(entity); });
    if (question.modes & crossings) nearby.offer_crossings();

    PointsFromAfar afar(question, nearby);
    const BBox in_view = question.visible.grown(question.aperture);
    if (nearby.wants(SnapKind::GeometricCenter)) {
        objects(pointer, near, Sought::Boxes,
                [&](const Entity& entity) { afar.offer_area_center(entity); });
    }
    if (nearby.wants(SnapKind::Center) || nearby.wants(SnapKind::Insertion)) {
        objects(pointer, in_view, Sought::Centers,
                [&](const Entity& entity) { afar.offer_centers(entity); });
    }
    if (question.modes & beyond_ends) {
        objects(pointer, in_view, Sought::Boxes,
                [&](const Entity& entity) { afar.offer_courses(entity); });
    }
    return nearby.best();
}

}  // namespace quv
