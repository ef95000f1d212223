#include <algorithm>
#include <cmath>
#include <utility>

#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

// Finds the outlines of entities as chains of chords, without the width of their lines.
namespace quv::tess {
namespace {

/// Returns a chain of chords. The chain also counts as closed if its last point is the first one
/// again.
Chords chain(std::vector<P> points, bool closed = false) {
    const auto returns = [&] {
        return points.size() > 2 && geom::is_one_place(points.front(), points.back());
    };
    closed |= points.size() > 3 && returns();
    while (closed && returns()) points.pop_back();
    return {std::move(points), closed};
}

std::vector<P> arc_chords(P c, double r, double start, double sweep, unsigned count) {
    std::vector<P> points;
    points.reserve(count + 1);
    arc_points(c, r, start, sweep, count, [&](P p) { points.push_back(p); });
    return points;
}

Chords circle(P c, double r, double tolerance) {
    std::vector<P> points = arc_chords(c, r, 0, 2 * pi, chord_count(2 * pi, r, tolerance));
    points.pop_back();
    return {std::move(points), true};
}

/// Tells whether a single chord can replace a whole chain of points. Stores the directions in which
/// a chord from the start passes close to all points so far.
class ChordDirections {
  public:
    ChordDirections(P start, double tolerance) : start_(start), tolerance_(tolerance) {}

    /// Adds the next point of the chain, if a chord from the start to this point passes close to
    /// all points between them. Otherwise returns false. The point that is added first must be
    /// farther away from the start than `tolerance`.
    bool take(P p) {
        const P way = p - start_;
        const double square = dot(way, way);
        const bool is_first = farthest_ == 0;
        if (square < farthest_) return false;
        if (!is_first && (cross(right_, way) < 0 || cross(way, left_) < 0)) return false;
        const P along = way * std::sqrt(square - tolerance_ * tolerance_);
        const P aside = left_of(way) * tolerance_;
        if (is_first || cross(along + aside, left_) > 0) left_ = along + aside;
        if (is_first || cross(right_, along - aside) > 0) right_ = along - aside;
        farthest_ = square;
        return true;
    }

  private:
    P start_;
    double tolerance_;
    double farthest_ = 0;  // distance of the farthest point from the start, squared
    P left_, right_;
};

/// Removes needless points from a chain, but keeps both ends. A point is needless if it lies within
/// `tolerance` of the point before it. It is also needless if the chain without this point deviates
/// from the present chain by at most a fifth of `tolerance`.
void thin_out(std::vector<P>& points, double tolerance) {
    if (points.size() < 3) return;
    const double aside = tolerance / 5;
    P last = points.front();
    ChordDirections way(last, aside);
    std::size_t count = 1;
    for (std::size_t i = 1; i + 1 < points.size(); ++i) {
        const P p = points[i];
        if (distance(p, last) <= tolerance) continue;
        if (!way.take(p)) {
            points[count++] = last;
            way = ChordDirections(last, aside);
            way.take(p);
        }
        last = p;
    }
    if (!way.take(points.back())) points[count++] = last;
    points[count++] = points.back();
    points.resize(count);
}

class Outliner {
  public:
    Outliner(const StyleContext& styles, double tolerance)
        : styles_(&styles), tolerance_(tolerance) {}
    /// Finds only outlines that may bound an area within the rectangle.
    Outliner(const StyleContext& styles, double tolerance, const BBox& rectangle,
             unsigned arc_chords)
        : styles_(&styles),
          tolerance_(tolerance),
          rectangle_(&rectangle),
          arc_chords_(arc_chords) {}

    std::vector<Chords> of(const Entity& entity, int depth) {
        std::vector<Chords> found;
        if (rectangle_ && !may_bound(entity.kind())) return found;
        const Shown shown(entity, *styles_);
        if (shown && room_ > 0) {
            --room_;
            entity_ = &*shown;
            std::visit([&](const auto& geom) { add(geom, depth, found); }, shown->geom);
        }
        return found;
    }

  private:
    using List = std::vector<Chords>;

    void add(const Line& line, int, List& out) { out.push_back({{line.a, line.b}, false}); }
    void add(const Circle& c, int, List& out) { out.push_back(circle(c.c, c.r, tolerance_)); }
    void add(const Arc& arc, int, List& out) {
        const double sweep = sweep_between(arc.a1, arc.a2);
        const unsigned count = chord_count(sweep, arc.r, tolerance_, arc_chords_);
        out.push_back(chain(arc_chords(arc.c, arc.r, arc.a1, sweep, count)));
    }
    void add(const Pline& pline, int, List& out) {
        out.push_back(chain(polyline_chords(pline, tolerance_, arc_chords_), pline.closed));
    }
    void add(const Ellipse& e, int, List& out) {
        out.push_back(chain(ellipse_chords(e, tolerance_)));
    }
    void add(const Spline& s, int depth, List& out) {
        std::span<const BBox> places;
        if (rectangle_ && depth == 0) places = {rectangle_, 1};
        out.push_back(chain(spline_chords(s, tolerance_, places)));
    }
    void add(const Shared<Hatch>& hatch, int, List& out) {
        for (const auto& loop : hatch->loops) out.push_back({loop, true});
    }
    void add(const Solid& solid, int, List& out) {
        std::vector<P> corners = solid.pts.copy();
        // A solid stores its four corners in two rows, each from left to right. An outline needs
        // the last two in the opposite order.
        if (corners.size() == 4) std::swap(corners[2], corners[3]);
        out.push_back({std::move(corners), true});
    }
    void add(const Donut& donut, int, List& out) {
        out.push_back(circle(donut.c, donut.ro, tolerance_));
        if (donut.ri > 0) out.push_back(circle(donut.c, donut.ri, tolerance_));
    }
    void add(const Wipeout& wipeout, int, List& out) {
        out.push_back({wipeout.pts.copy(), true, true});
    }
    void add(const Leader& leader, int, List& out) { out.push_back({leader.pts.copy(), false}); }
    void add(const Shared<Dim>& dim, int, List& out) {
        const DimGraphics graphics =
            dimension_graphics(*dim, styles_->dim_style(*dim), styles_->text_font(*entity_));
        for (const auto& [a, b] : graphics.lines) out.push_back({{a, b}, false});
        for (const DimGraphics::Arc& arc : graphics.arcs) {
            add(Arc{arc.c, arc.r, arc.start, arc.end}, 0, out);
        }
    }
    void add(const Shared<Table>& table, int, List& out) {
        const TableAxes axes = geom::axes_of(*table);
        for (const auto& [a, b] : table::grid_lines(*table)) {
            out.push_back({.points = {a, b}, .table = axes});
        }
    }
    void add(const Text&, int, List&) {}
    void add(const Point&, int, List&) {}
    void add(const Other&, int, List&) {}

    void add(const Insert& insert, int depth, List& out) {
        const Block* block = styles_->blocks ? styles_->blocks->find(insert.name) : nullptr;
        if (!block || depth > deepest_reference) return;
        // The reference enlarges the chords of its block by its scale, so they have to be finer in
        // the block.
        const double scale = std::max({std::abs(insert.sx), std::abs(insert.sy), 1e-12});
        const double tolerance = std::exchange(tolerance_, tolerance_ / scale);
        const std::vector<Affine> placements = geom::instance_transforms(insert, block->base);
        const BlockStyles inside(*block, *styles_);
        const StyleContext* around = std::exchange(styles_, &*inside);
        List inner;
        for (const Entity& entity : block->entities) {
            if (!styles_->shows_in_block(entity)) continue;
            if (rectangle_ && depth == 0 && !reaches_there(entity, placements)) continue;
            List more = of(entity, depth + 1);
            std::move(more.begin(), more.end(), std::back_inserter(inner));
        }
        tolerance_ = tolerance;
        styles_ = around;
        for (const Affine& placement : placements) {
            for (const Chords& chords : inner) {
                if (room_ < chords.points.size()) return;
                room_ -= chords.points.size();
                Chords& placed = out.emplace_back(chords);
                const Affine at = chords.table ? chords.table->placed_by(placement) : placement;
                if (chords.table) placed.table = chords.table->moved(at);
                BBox box;
                for (P& p : placed.points) box.add(p = at(p));
                if (rectangle_ && depth == 0 && !box.meets(*rectangle_)) out.pop_back();
            }
        }
    }

    bool reaches_there(const Entity& entity, std::span<const Affine> placements) const {
        if (!may_bound(entity.kind())) return false;
        const BBox box = bounds(entity, *styles_);
        return std::ranges::any_of(placements, [&](const Affine& placement) {
            return placement.box_of(box).meets(*rectangle_);
        });
    }

    const StyleContext* styles_;
    const Entity* entity_ = nullptr;  // the entity whose outlines are added at present
    double tolerance_;
    const BBox* rectangle_ = nullptr;
    unsigned arc_chords_ = least_chords;  // least number of chords for an arc
    std::size_t room_ = display_budget;   // how many more entities and points may be added
};

}  // namespace

bool may_bound(GeomKind kind) {
    return !carries_text(kind) && kind != GeomKind::Point && kind != GeomKind::Hatch;
}

double tolerance_for(const BBox& box) { return std::max(box.width(), box.height()) * 2e-5; }

double lasting_tolerance(const Entity& entity, const StyleContext& styles) {
    constexpr double coarsest = 0.01;
    return std::min(tolerance_for(bounds(entity, styles)), coarsest);
}

std::vector<Chords> outlines(const Entity& entity, const StyleContext& styles, double tolerance) {
    return Outliner(styles, tolerance).of(entity, 0);
}

std::vector<Chords> bounding_outlines(const Entity& entity, const StyleContext& styles,
                                      double tolerance, const BBox& rectangle) {
    return Outliner(styles, tolerance, rectangle, least_chords).of(entity, 0);
}

std::vector<Chords> sparse_outlines(const Entity& entity, const StyleContext& styles,
                                    double tolerance, const BBox& rectangle) {
    std::vector<Chords> found = Outliner(styles, tolerance, rectangle, 1).of(entity, 0);
    for (Chords& chords : found) thin_out(chords.points, tolerance);
    return found;
}

bool may_enclose(const Entity& entity) {
    if (const Pline* pline = entity.as<Pline>())
        return pline->closed ||
               (pline->pts.size() > 2 && geom::is_one_place(pline->pts.front(), pline->pts.back()));
    const Ellipse* ellipse = entity.as<Ellipse>();
    const Spline* spline = entity.as<Spline>();
    return entity.as<Circle>() || entity.as<Donut>() || entity.as<Text>() ||
           (ellipse && ellipse->full()) || (spline && geom::is_closed(*spline));
}

std::optional<std::vector<P>> closed_outline(const Entity& entity, const StyleContext& styles) {
    const Shown shown(entity, styles);
    if (!shown) return {};
    if (const Text* text = shown->as<Text>()) {
        const auto box = text::rotated_box(styles.text_font(*shown), text->p, text->h, text->rot,
                                           text->s, text->align);
        return std::vector<P>(box.begin(), box.end());
    }
    if (!may_enclose(*shown)) return {};
    std::vector<Chords> found = outlines(entity, styles, tolerance_for(bounds(entity, styles)));
    if (!found.front().closed || found.front().points.size() < 3) return {};
    return std::move(found.front().points);
}

}  // namespace quv::tess
