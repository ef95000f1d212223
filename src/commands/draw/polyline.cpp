#include "commands/old_prompts.h"

#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

// PLINE keeps the drawing in step with what has been drawn so far: one entity,
// replaced after every answer.
namespace quv::commands {
namespace {

struct Draft {
    std::vector<P> points;
    std::vector<double> bulges;  // of the first segments; the others are straight
    double width = 0;
    std::optional<EntityIndex> entity;

    void store(EditContext& edit, bool closed = false);
    bool add(const OldAnswer& a, P point);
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
        drawn.props.set_number("constantWidth", width);
    } else if (drawn.props.has("constantWidth")) {
        drawn.props.erase("constantWidth");
    }
    if (present) {
        edit.replace_entity(*entity, std::move(drawn));
    } else {
        entity = edit.add_entity(std::move(drawn));
    }
}

bool Draft::add(const OldAnswer& a, P point) {
    if (!points.empty() && distance(points.back(), point) < 1e-12) {
        a.refuse("Points must be distinct.");
        return false;
    }
    points.push_back(point);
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

/// Where the last segment points at its end.
double Draft::end_direction() const {
    if (points.size() < 2) return 0;
    const std::size_t segment = points.size() - 2;
    const double bulge = segment < bulges.size() ? bulges[segment] : 0;
    return direction(points.back() - points[segment]) + 2 * std::atan(bulge);
}

/// The bulge of the arc from `start` through `middle` to `end`.
std::optional<double> bulge_through(P start, P middle, P end) {
    const auto arc = geom::arc_through_points(start, middle, end);
    if (!arc) return {};
    const double bulge = std::tan(sweep_between(arc->a1, arc->a2) / 4);
    return cross(middle - start, end - start) > 0 ? bulge : -bulge;
}

Conversation next_points(Draft draft);

Conversation arc_segment(Draft draft) {
    Prompt ask_middle = old_ask::point_from("Specify point on arc:", draft.points.back());
    std::optional<P> middle;
    while (!middle) {
        OldAnswer a = co_await ask_middle;
        if (a.enter()) co_return;
        middle = a.take_point();
    }
    Prompt ask_end = old_ask::point_from("Specify end point of arc:", *middle);
    ask_end.preview = [from = draft.points.back(), middle = *middle](P cursor) {
        return shown(geom::arc_through_points(from, middle, cursor));
    };
    for (;;) {
        OldAnswer a = co_await ask_end;
        if (a.enter()) co_return;
        const auto end = a.take_point();
        if (!end) continue;
        const P start = draft.points.back();
        if (!draft.add(a, *end)) continue;
        if (const auto bulge = bulge_through(start, *middle, *end)) {
            draft.bulges.resize(draft.points.size() - 2);
            draft.bulges.push_back(*bulge);
            draft.store(a.edit());
            a.continue_with(next_points(std::move(draft)));
            co_return;
        }
        draft.points.pop_back();
        a.refuse("Arc points must not be collinear.");
    }
}

Conversation constant_width(Draft draft) {
    Prompt ask_width = old_ask::number("Specify constant polyline width:");
    for (;;) {
        OldAnswer a = co_await ask_width;
        if (a.enter()) co_return;
        if (a.number() && *a.number() >= 0) {
            draft.width = *a.number();
            draft.store(a.edit());
            a.continue_with(next_points(std::move(draft)));
            co_return;
        }
        a.refuse();
    }
}

Conversation segment_of_length(Draft draft) {
    Prompt ask_length = old_ask::number("Specify length along previous direction:");
    for (;;) {
        OldAnswer a = co_await ask_length;
        if (a.enter()) co_return;
        if (a.number() && *a.number() > 0) {
            const P way = at_angle(draft.end_direction()) * *a.number();
            draft.points.push_back(draft.points.back() + way);
            draft.store(a.edit());
            a.continue_with(next_points(std::move(draft)));
            co_return;
        }
        a.refuse();
    }
}

Conversation next_points(Draft draft) {
    for (;;) {
        Prompt next = old_ask::point("Specify start point:");
        if (!draft.points.empty()) {
            next = old_ask::point_from("Specify next point or", draft.points.back());
            next.options = {"Arc", "Close", "Length", "Undo", "Width"};
        }
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (a.chose("Undo")) {
            draft.drop_last(a.edit());
        } else if (a.chose("Arc")) {
            a.continue_with(arc_segment(std::move(draft)));
            co_return;
        } else if (a.chose("Width")) {
            a.continue_with(constant_width(std::move(draft)));
            co_return;
        } else if (a.chose("Length")) {
            a.continue_with(segment_of_length(std::move(draft)));
            co_return;
        } else if (a.chose("Close") && draft.points.size() > 2) {
            draft.store(a.edit(), true);
            co_return;
        } else if (const auto point = a.take_point()) {
            if (draft.add(a, *point)) draft.store(a.edit());
        }
    }
}

}  // namespace

Conversation polyline(CommandStart) { return next_points({}); }

}  // namespace quv::commands
