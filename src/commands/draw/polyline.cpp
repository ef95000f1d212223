#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"
#include "model/stored_names.h"

// PLINE draws a polyline. The polyline is added to the drawing as soon as it has two points, and is
// replaced after every further answer.
namespace quv::commands {
namespace {

struct Draft {
    std::vector<P> points;
    std::vector<double> bulges;  // bulges of the first segments; later ones are straight
    double width = 0;
    std::optional<EntityIndex> entity;

    void store(EditContext& edit, bool closed = false);
    /// Adds the clicked point to the polyline. If it is the same as the last point, refuses the
    /// answer and returns false.
    bool add(const Answer& a);
    void drop_last(EditContext& edit);
    double end_direction() const;
};

void Draft::store(EditContext& edit, bool closed) {
    if (points.size() < 2) return;
    const Entity* present = entity ? edit.document().entity(*entity) : nullptr;
    Geom shape = Pline{points, bulges, closed};
    Entity drawn = present ? *present : edit.new_entity(Other{});
    drawn.geom = std::move(shape);
    if (width > 0) {
        drawn.props.set_number(stored::constant_width, width);
    } else if (drawn.props.has(stored::constant_width)) {
        drawn.props.erase(stored::constant_width);
    }
    if (present) {
        edit.replace_entity(*entity, std::move(drawn));
    } else {
        entity = edit.add_entity(std::move(drawn));
    }
}

bool Draft::add(const Answer& a) {
    if (!points.empty() && distance(points.back(), a.point()) < 1e-12) {
        a.refuse("Points must be distinct.");
        return false;
    }
    points.push_back(a.point());
    store(a.edit());
    return true;
}

void Draft::drop_last(EditContext& edit) {
    if (!points.empty()) points.pop_back();
    bulges.resize(std::min(bulges.size(), points.empty() ? 0 : points.size() - 1));
    if (points.size() < 2 && entity) {
        edit.erase_entity(*entity);
        entity.reset();
    }
    store(edit);
}

/// Returns the direction of the polyline at its last point, in radians.
double Draft::end_direction() const {
    if (points.size() < 2) return 0;
    const std::size_t segment = points.size() - 2;
    const double bulge = segment < bulges.size() ? bulges[segment] : 0;
    return direction(points.back() - points[segment]) + 2 * std::atan(bulge);
}

/// Returns the bulge of the arc from `start` through `middle` to `end`.
std::optional<double> bulge_through(P start, P middle, P end) {
    const auto arc = geom::arc_through_points(start, middle, end);
    if (!arc) return {};
    const double bulge = std::tan(sweep_between(arc->a1, arc->a2) / 4);
    return cross(middle - start, end - start) > 0 ? bulge : -bulge;
}

Conversation add_arc(Draft& draft) {
    const P start = draft.points.back();
    Prompt next = ask::point("Specify point on arc:").from(start).to(Goal::Curve).enter_ends();
    const P middle = (co_await next).point();
    next = ask::point("Specify end point of arc:").from(middle).to(Goal::Curve).enter_ends();
    next.preview = [=](P cursor) {
        return preview_shapes(geom::arc_through_points(start, middle, cursor));
    };
    for (;;) {
        Answer a = co_await next;
        const auto bulge = bulge_through(start, middle, a.point());
        if (!bulge && distance(start, a.point()) >= 1e-12) {
            a.refuse("Arc points must not be collinear.");
        } else if (draft.add(a)) {
            draft.bulges.resize(draft.points.size() - 2);
            draft.bulges.push_back(*bulge);
            co_return draft.store(a.edit());
        }
    }
}

// The next two functions ask for a number. If the user clicks a point instead, that becomes the
// next point of the polyline.

Conversation set_width(Draft& draft) {
    Prompt next = ask::number("Specify constant polyline width:")
                      .at_least(0)
                      .or_click()
                      .from(draft.points.back())
                      .enter_ends();
    for (;;) {
        Answer a = co_await next;
        if (a.is_number()) {
            draft.width = a.number();
            co_return draft.store(a.edit());
        }
        if (draft.add(a)) co_return;
    }
}

Conversation add_length(Draft& draft) {
    Prompt next = ask::number("Specify length along previous direction:")
                      .above(0)
                      .or_click()
                      .from(draft.points.back())
                      .enter_ends();
    for (;;) {
        Answer a = co_await next;
        if (a.is_number()) {
            const P way = at_angle(draft.end_direction()) * a.number();
            draft.points.push_back(draft.points.back() + way);
            co_return draft.store(a.edit());
        }
        if (draft.add(a)) co_return;
    }
}

}  // namespace

Conversation polyline(CommandStart) {
    Draft draft;
    for (;;) {
        Prompt next = ask::point("Specify start point:").enter_ends();
        if (!draft.points.empty()) {
            next = ask::point("Specify next point or", {"Arc", "Close", "Length", "Undo", "Width"})
                       .from(draft.points.back())
                       .enter_ends();
        }
        Answer a = co_await next;
        if (a.is_point()) {
            draft.add(a);
        } else if (a.chose("Arc")) {
            co_await add_arc(draft);
        } else if (a.chose("Length")) {
            co_await add_length(draft);
        } else if (a.chose("Width")) {
            co_await set_width(draft);
        } else if (a.chose("Undo")) {
            draft.drop_last(a.edit());
        } else if (draft.points.size() > 2) {
            co_return draft.store(a.edit(), true);
        } else {
            a.refuse();
        }
    }
}

}  // namespace quv::commands
