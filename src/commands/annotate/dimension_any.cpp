#include <algorithm>
#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "display/scene/block_contents.h"
#include "display/scene/scene.h"
#include "model/geometry/geom.h"

// DIM: adds the kind of dimension that suits the clicked object, such as a diameter for a circle.
// If the user clicks no object, the dimension measures between two points.
namespace quv::commands {
namespace {

/// Returns whether a dimension between `a` and `b` is vertical or horizontal. The dimension is
/// vertical if its location `at` is further to the left or right of the points than above or below
/// them.
DimKind kind_by_outside(P a, P b, P at) {
    const auto outside = [](double from, double to, double where) {
        return std::max({std::min(from, to) - where, where - std::max(from, to), 0.0});
    };
    if (std::abs(b.x - a.x) < 1e-9) return DimKind::Vertical;
    if (std::abs(b.y - a.y) < 1e-9) return DimKind::Horizontal;
    return outside(a.x, b.x, at.x) > outside(a.y, b.y, at.y) ? DimKind::Vertical
                                                             : DimKind::Horizontal;
}

/// A new dimension that lacks only its location.
struct Subject {
    Dim dim;
    bool kind_is_open = false;
    std::vector<Arc> arcs = {};

    Dim at(P place) const {
        Dim placed = dim;
        placed.loc = place_at_arc(dim, arcs, place);
        if (kind_is_open) placed.kind = kind_by_outside(dim.a, dim.b, place);
        return placed;
    }
};

Subject between(P a, P b) { return {{.a = a, .b = b}, true}; }

std::optional<Subject> subject_of(const Entity& entity) {
    if (entity.as<Circle>()) return Subject{radial_dimension(entity, true)};
    if (entity.as<Arc>()) return Subject{radial_dimension(entity, false)};
    const Line* line = entity.as<Line>();
    if (!line || entity.is_construction_line()) return {};
    const P way = line->b - line->a;
    const bool slanted = std::abs(way.x) >= 1e-9 && std::abs(way.y) >= 1e-9;
    if (!slanted) return between(line->a, line->b);
    return Subject{{.kind = DimKind::Aligned, .a = line->a, .b = line->b}};
}

bool ends_at(const Entity& entity, P at) {
    const auto is_here = [&](P end) { return geom::is_one_place(end, at); };
    if (const Line* line = entity.as<Line>()) {
        return !entity.is_construction_line() && (is_here(line->a) || is_here(line->b));
    }
    const Arc* arc = entity.as<Arc>();
    return arc && (is_here(arc->c + at_angle(arc->a1) * arc->r) ||
                   is_here(arc->c + at_angle(arc->a2) * arc->r));
}

bool lies_on(const Entity& entity, P at) {
    const auto path = path::from_entity(entity);
    return path && geom::is_one_place(path->at(path::nearest_param(path->segs, at)), at);
}

/// Returns the dimension for the clicked object, or for the object on which a typed point lies.
/// Returns nothing if the user means a point, such as the end of a line, and not an object.
std::optional<Subject> subject_at(const Answer& a) {
    const StepContext& here = a.here();
    const StyleContext& styles = here.scene.styles(a.document(), here.toggles);
    const P at = a.point(), pointer = here.pointer.value_or(at);
    const Entity* nearest = nullptr;
    const double tolerance = here.pick_tolerance / 25;
    double reach = here.pick_tolerance;
    bool is_end = false;
    const BBox around = BBox::around(at, pointer).grown(reach);
    BlockContents blocks;
    const auto look_at = [&](EntityIndex index) {
        const Entity& entity = *a.document().entity(index);
        double away = std::numeric_limits<double>::infinity();
        const auto measure = [&](const Entity& shown, const StyleContext& own) {
            // Skips filled areas, such as a hatch under the pointer. The user wants to measure the
            // lines that are drawn on the area.
            if (tess::area_of(shown, own)) return true;
            away = std::min(away, tess::distance_to(shown, own, pointer, tolerance));
            return away > 0;
        };
        blocks.visit_shown(styles, entity, around, measure);
        if (away < reach || (!nearest && away == reach)) {
            nearest = &entity;
            reach = away;
        }
        is_end = ends_at(entity, at);
        return !is_end;
    };
    here.scene.query_visible(a.document(), 0, around, look_at, Sought::Outlines);
    if (is_end || !nearest || (!here.pointer && !lies_on(*nearest, at))) return {};
    return subject_of(*nearest);
}

}  // namespace

Conversation dim_any(CommandStart) {
    for (;;) {
        Prompt next =
            ask::point("Select an object or specify first extension line origin (Enter to finish):")
                .enter_ends();
        Answer a = co_await next;
        std::optional<Subject> subject = subject_at(a);
        if (!subject) {
            const P first = a.point();
            next = ask::point("Specify second extension line origin:").from(first).enter_ends();
            a = co_await next;
            subject = between(first, a.point());
        }
        subject->arcs = arcs_measured(a.document(), subject->dim);
        auto build = [&](P at) { return subject->at(at); };
        next = ask::point("Specify dimension line location:").enter_ends();
        co_await place_dimension(next, build);
    }
}

}  // namespace quv::commands
