#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/modify/corners.h"
#include "commands/modify/pick_checks.h"

namespace quv::commands {
namespace {

/// A value to ask for, and where the drawing keeps it for the next time.
struct Value {
    std::string_view question;
    std::string_view setting;
    double* value;
    double* next = nullptr;  // is offered the same
};

struct Run {
    bool chamfer = false;
    double radius = 0, a = 0, b = 0;

    CornerShape shape() const {
        return chamfer ? CornerShape(Chamfer{a, b}) : CornerShape(Fillet{radius});
    }
    std::vector<Value> values() {
        if (!chamfer) return {{"Specify fillet radius <{}>:", "filletRad", &radius}};
        return {{"Specify first chamfer distance <{}>:", "chamferA", &a, &b},
                {"Specify second chamfer distance <{}>:", "chamferB", &b}};
    }
};

Prompt ask_value(const Value& wanted) {
    return ask::number(message(wanted.question, format_shortest(*wanted.value)));
}

/// Whether the answer settled the value.
bool take_value(const Answer& a, const Value& wanted) {
    if (a.enter()) return true;
    if (!a.number()) {
        a.refuse();
        return false;
    }
    if (*a.number() < 0) {
        a.refuse("Enter 0 or more.");
        return false;
    }
    *wanted.value = *a.number();
    if (wanted.next) *wanted.next = *a.number();
    a.edit().remember_number(wanted.setting, *wanted.value);
    return true;
}

Result<PickedShape> take_shape(const Answer& a, const PickRule& kind) {
    if (!a.object()) return Failure{std::string(bad_input)};
    const PickedObject& pick = *a.object();
    const auto object = picked_object(a.document(), pick.index, {pick::unlocked, kind});
    if (!object) return Failure{object.reason()};
    return PickedShape{(*object)->geom, pick.at};
}

bool is_line(const Document&, const Entity& entity) { return entity.as<Line>(); }
bool is_curve(const Document&, const Entity& entity) {
    return entity.as<Line>() || entity.as<Arc>() || entity.as<Circle>();
}
bool is_polyline(const Document&, const Entity& entity) { return entity.as<Pline>(); }

constexpr PickRule a_line{is_line, "Pick a line. For polylines use the Polyline option."};
constexpr PickRule a_curve{is_curve,
                           "Pick a line, arc or circle. For polylines use the Polyline option."};
constexpr PickRule a_second_curve{is_curve, "Pick a line, arc or circle."};
constexpr PickRule a_polyline{is_polyline, "Pick a polyline."};

void put(EditContext& edit, EntityIndex index, const std::optional<Geom>& shape) {
    if (shape) {
        edit.keep_part(index, *shape);
    } else {
        edit.erase_entity(index);
    }
}

Conversation second_object(Run run, PickedObject first) {
    Prompt next = ask::object("Select second line:");
    for (;;) {
        Answer a = co_await next;
        if (a.enter()) co_return;
        const auto shape = take_shape(a, run.chamfer ? a_line : a_second_curve);
        if (!shape) {
            a.refuse(shape.reason());
            continue;
        }
        const Entity* first_entity = a.document().entity(first.index);
        if (!first_entity) {
            a.refuse(nothing_there);
            continue;
        }
        const Entity example = *first_entity;
        const bool lines = example.as<Line>() && std::holds_alternative<Line>(shape->geom);
        const EntityIndex second = a.object()->index;
        if (second == first.index) {
            a.refuse(lines ? "Pick two different lines." : "Pick two different objects.");
            continue;
        }
        const PickedShape first_shape{example.geom, first.at};
        const auto corner = lines ? corner_of_lines(first_shape, *shape, run.shape())
                                  : corner_of_curves(first_shape, *shape, run.radius);
        if (!corner) {
            a.refuse(corner.reason());
            continue;
        }
        put(a.edit(), first.index, corner->first);
        put(a.edit(), second, corner->second);
        if (corner->between) a.edit().add_part(example, *corner->between);
        co_return;
    }
}

Conversation whole_polyline(Run run) {
    Prompt next = ask::object("Select 2D polyline:");
    for (;;) {
        Answer a = co_await next;
        if (a.enter()) co_return;
        const auto shape = take_shape(a, a_polyline);
        if (!shape) {
            a.refuse(shape.reason());
            continue;
        }
        const auto corners = corners_of_polyline(std::get<Pline>(shape->geom), run.shape());
        if (corners.count > 0) a.edit().set_geom(a.object()->index, corners.shape);
        a.say(message("{} corner{} {}.", corners.count, plural(corners.count),
                      run.chamfer ? "chamfered" : "filleted"));
        co_return;
    }
}

Conversation corner(Run run) {
    for (;;) {
        const std::string values =
            run.chamfer
                ? message("Current distances = {}, {}. Select first line or",
                          format_shortest(run.a), format_shortest(run.b))
                : message("Current radius = {}. Select first line or", format_shortest(run.radius));
        Prompt next = ask::object(values);
        next.options = {run.chamfer ? "Distance" : "Radius", "Polyline"};
        Answer a = co_await next;
        if (a.enter()) co_return;
        if (a.chose("Polyline")) {
            a.continue_with(whole_polyline(run));
            co_return;
        }
        if (a.chose(next.options.front())) {
            for (const Value& wanted : run.values()) {
                for (bool settled = false; !settled;) {
                    Prompt ask = ask_value(wanted);
                    Answer b = co_await ask;
                    settled = take_value(b, wanted);
                }
            }
        } else {
            const auto shape = take_shape(a, run.chamfer ? a_line : a_curve);
            if (shape) {
                a.continue_with(second_object(run, *a.object()));
                co_return;
            }
            a.refuse(shape.reason());
        }
    }
}

}  // namespace

Conversation fillet_or_chamfer(CommandStart start) {
    const Document& document = start.document;
    return corner({start.name == "CHAMFER", document.setting_f64("filletRad", 0),
                   document.setting_f64("chamferA", 0), document.setting_f64("chamferB", 0)});
}

}  // namespace quv::commands
