/*
 * Finds dimensions whose measured points or radius fitted an object before a step but no longer
 * fit it now. It pairs the old and new geometry of changed constraint targets, then tests each
 * dimension of the document against these pairs. Dimensions that the step itself recorded, and
 * those that still span a line exactly, are left out at the end. Nothing is changed; the result is
 * only a count.
 */
#include "model/constraints/old_sizes.h"

#include <algorithm>
#include <cmath>

#include "model/constraints/constraints.h"
#include "model/geometry/geom.h"

namespace quv::constraints {
namespace {

// A projection angle takes precedence over the kind. From (0, 0) to (3, 4), Aligned gives 5,
// Horizontal 3 and the remaining case 4.
double measured(const Dim& dim, P a, P b) {
    if (dim.projection) return std::abs(dot(b - a, at_angle(*dim.projection)));
    if (dim.kind == DimKind::Aligned) return distance(a, b);
    return std::abs(dim.kind == DimKind::Horizontal ? b.x - a.x : b.y - a.y);
}

/// Lines, circles and arcs are what constraints change.
struct ChangedLine {
    Line before, now;

    /// Where a point of the line has gone to.
    P follow(P p, double near) const {
        // A point that is near neither old end doesn't belong to this line and stays where it is.
        if (distance(p, before.a) <= near) return now.a;
        return distance(p, before.b) <= near ? now.b : p;
    }
    /// Whether it was a side of an angle at `corner`, and runs in another direction now.
    bool has_left(P corner, double side) const {
        const P was = unit_towards(before.a, before.b), is = unit_towards(now.a, now.b);
        const double near = geom::closeness({corner, before.a, before.b});
        // With a unit vector, the first product is the distance of the corner from the endless
        // line, so the corner may lie beyond the ends. The other two are sines of angles, which
        // also accept the opposite direction. A line that only became longer or shorter has a last
        // product of about 0 and doesn't count.
        return std::abs(cross(was, corner - before.a)) <= near &&
               std::abs(cross(was, at_angle(side))) < 1e-9 && std::abs(cross(was, is)) > 1e-9;
    }
};
struct ChangedRound {
    P c;
    double before, now;  // its radius
};

struct ChangedObjects {
    std::vector<ChangedLine> lines;
    std::vector<ChangedRound> rounds;

    // An object counts only if it has the same type before and after. For circles and arcs the old
    // center is kept, because a dimension is matched with the old state.
    void add(const Entity& before, const Entity& now) {
        const Line *old_line = before.as<Line>(), *line = now.as<Line>();
        if (old_line && line) lines.push_back({*old_line, *line});
        const Circle *old_circle = before.as<Circle>(), *circle = now.as<Circle>();
        if (old_circle && circle) rounds.push_back({old_circle->c, old_circle->r, circle->r});
        const Arc *old_arc = before.as<Arc>(), *arc = now.as<Arc>();
        if (old_arc && arc) rounds.push_back({old_arc->c, old_arc->r, arc->r});
    }

    bool leave(const Dim& dim) const {
        if (dim.is_linear()) return leave_length(dim);
        if (dim.kind == DimKind::Ordinate) return false;
        // An Angular dimension with `arclen` set is not about two sides, so it goes on to the
        // comparison of radii below.
        if (dim.kind == DimKind::Angular && !dim.arclen) {
            return std::ranges::any_of(lines, [&](const ChangedLine& line) {
                return line.has_left(dim.c, dim.a1) || line.has_left(dim.c, dim.a2);
            });
        }
        const double r = dim.arclen && dim.ar > 0 ? dim.ar : dim.r;
        const double near = geom::closeness({dim.c}, r);
        // The round must have matched the dimension before and differ from it now. For a dimension
        // of radius 5, a change from 5 to 8 counts, but one from 7 to 8 doesn't.
        return std::ranges::any_of(rounds, [&](const ChangedRound& round) {
            return distance(round.c, dim.c) <= near && std::abs(round.before - r) <= near &&
                   std::abs(round.now - r) > near;
        });
    }

  private:
    bool leave_length(const Dim& dim) const {
        const double near = geom::closeness({dim.a, dim.b});
        P a = dim.a, b = dim.b;
        for (const ChangedLine& line : lines) {
            // Once a line has moved the point, later lines are skipped. Otherwise a second line
            // whose old end lies at the new place would carry the point on.
            if (a == dim.a) a = line.follow(a, near);
            if (b == dim.b) b = line.follow(b, near);
        }
        // Sizes are compared rather than points, so a line that was shifted as a whole leaves its
        // dimension correct.
        return std::abs(measured(dim, a, b) - measured(dim, dim.a, dim.b)) > near;
    }
};

/// Where lines with a common corner have parted, one of them may still be as long as it says.
bool measures_a_line(const Document& document, const Dim& dim) {
    if (!dim.is_linear()) return false;
    const double near = geom::closeness({dim.a, dim.b});
    const auto joins = [&](P from, P to) {
        return distance(dim.a, from) <= near && distance(dim.b, to) <= near;
    };
    // Suppose one line still runs from (0, 0) to (10, 0), while another that began at (10, 0) now
    // begins at (12, 0). `leave_length` then finds 12 instead of 10, but the dimension still fits
    // the first line, so it must not be counted.
    return !document
                .indices_matching([&](const Entity& entity) {
                    const Line* line = entity.as<Line>();
                    return line && (joins(line->a, line->b) || joins(line->b, line->a));
                })
                .empty();
}

}  // namespace

std::size_t dimensions_with_old_size(const Document& document, const UndoRecord& step) {
    const auto list = read_list(document.settings);
    if (!list || list->empty() || step.sheet) return 0;
    EntityIds targets;
    for (const Constraint& constraint : *list) targets.insert(constraint.target);
    ChangedObjects changed;
    step.before.for_each([&](std::size_t index, const Entity* before) {
        const Entity* now = document.entity(static_cast<EntityIndex>(index));
        // A slot can hold another object by now, so the ids must agree before old and new geometry
        // are compared.
        if (before && now && now->id == before->id && targets.contains(now->id))
            changed.add(*before, *now);
    });
    if (changed.lines.empty() && changed.rounds.empty()) return 0;
    const auto left = document.indices_matching(
        [&](const Entity& entity) { return entity.dim() && changed.leave(*entity.dim()); });
    return std::ranges::count_if(left, [&](EntityIndex index) {
        return !step.before.holds(index) &&
               !measures_a_line(document, *document.entity(index)->dim());
    });
}

}  // namespace quv::constraints
