#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "model/constraints/constraint_solver.h"

// Commands that add constraints, and the command PARAMETERS, which lists, edits and deletes
// constraints. For example, a constraint keeps two lines parallel, or a length fixed, while the
// user edits the drawing.
namespace quv::commands {
namespace {

using constraints::Constraint;
using constraints::Rule;

/// The questions that a command asks to make a constraint.
struct Questions {
    const char* source;  // asks for the reference object; null if the constraint needs none
    const char* target;
    const char* value;  // null if the constraint has no value
};
struct RuleCommand : Questions {
    std::string_view name;
    Rule rule;
    PickRule leads, follows;
};
template <Rule rule>
constexpr RuleCommand command(std::string_view name, Questions questions) {
    return {questions,
            name,
            rule,
            {[](const Document&, const Entity& entity) { return can_lead(rule, entity); },
             rule == Rule::Coincident ? "Pick a line, point or circle." : "Pick a reference line."},
            {[](const Document&, const Entity& entity) { return can_follow(rule, entity); },
             "Unsupported target. Choose an object of the requested type."}};
}
constexpr std::array all_commands{
    command<Rule::Coincident>("GCCOINCIDENT", {"Pick source endpoint, point or center:",
                                               "Pick endpoint, point or center to move:", nullptr}),
    command<Rule::Parallel>("GCPARALLEL",
                            {"Select reference line:", "Select line to constrain:", nullptr}),
    command<Rule::Tangent>("GCTANGENT", {"Select reference line:",
                                         "Pick circle to make tangent to the line:", nullptr}),
    command<Rule::Linear>("DCLINEAR", {nullptr, "Select line to constrain:", "Enter length:"}),
    command<Rule::Radius>("DCRADIUS", {nullptr, "Pick circle or arc:", "Enter radius:"}),
    command<Rule::Angular>("DCANGULAR", {"Select reference line:", "Select line to constrain:",
                                         "Enter signed angle in degrees:"}),
};

/// Returns the constraints of the drawing. Fails on a sheet, because only objects in model space
/// can have constraints.
Result<std::vector<Constraint>> list_here(const Answer& a) {
    if (a.document().paper_space) return Failure{"Use model space for constraints."};
    return constraints::read_list(a.document().settings);
}

std::string description(const Constraint& constraint) {
    std::string value;
    switch (constraint.rule) {
        case Rule::Angular:
            value = message(" = {}°", format_shortest(constraint.value));
            break;
        case Rule::Linear:
        case Rule::Radius:
            value = message(" = {}", format_shortest(constraint.value));
            break;
        default:
            break;
    }
    return message("{}  {}{}  (object {})", constraint.number,
                   constraints::rule_name(constraint.rule), value, constraint.target);
}

Prompt value_prompt(const char* question, Rule rule, std::string_view refusal) {
    Prompt next = ask::number(question);
    return rule == Rule::Angular ? std::move(next) : std::move(next).above(0, refusal);
}

// --- adding a constraint ---------------------------------------------------------

/// A constraint that is not complete yet: its rule and the objects that the user has picked.
struct Draft {
    Rule rule;
    std::optional<PickedObject> source;
    PickedObject target;
};

bool nearer_to_second_end(const Line& line, P at) {
    return distance(line.b, at) < distance(line.a, at);
}

/// Completes a constraint between two objects. A Coincident constraint joins the two ends near
/// which the user has clicked. A Parallel constraint doesn't reverse the direction of the line. A
/// Tangent constraint keeps the circle on its current side of the line.
void relate(Constraint& constraint, const Entity& source, const Entity& target,
            const Draft& draft) {
    constraint.source = source.id;
    const Line* from = source.as<Line>();
    const Line* to = target.as<Line>();
    switch (constraint.rule) {
        case Rule::Coincident:
            constraint.source_end = from && nearer_to_second_end(*from, draft.source->at);
            constraint.target_end = to && nearer_to_second_end(*to, draft.target.at);
            break;
        case Rule::Parallel:
            constraint.value = dot(from->b - from->a, to->b - to->a) < 0 ? 180 : 0;
            break;
        case Rule::Tangent: {
            const P center = target.as<Circle>()->c;
            constraint.value = cross(from->b - from->a, center - from->a) < 0 ? -1 : 1;
            break;
        }
        default:
            break;
    }
}

/// Adds a constraint to the drawing and moves its target so that the constraint is met. If that
/// fails, refuses the answer and returns false.
bool add(const Answer& a, const Draft& draft, double value = 0) {
    const auto fail = [&](std::string_view why) {
        a.refuse(why);
        return false;
    };
    auto list = list_here(a);
    if (!list) return fail(list.reason());
    const Entity* target = a.document().entity(draft.target.index);
    const Entity* source = draft.source ? a.document().entity(draft.source->index) : nullptr;
    if (!target || (draft.source && !source)) return fail("Missing target.");
    // The user may have changed the objects after picking them.
    if (!can_follow(draft.rule, *target) || (source && !can_lead(draft.rule, *source))) {
        return fail(constraints::misfit);
    }

    Constraint made{.rule = draft.rule, .target = target->id, .value = value};
    if (source) relate(made, *source, *target, draft);
    for (const Constraint& present : *list) {
        made.number = std::max(made.number, present.number);
        if (present.target != made.target || !same_group(present.rule, made.rule)) continue;
        return fail(
            "An existing constraint controls this property. Edit or delete it with PARAMETERS.");
    }
    made.number = Document::number_after(made.number);
    list->push_back(made);
    const Outcome stored = constraints::store(a.edit(), *list, made.target);
    if (!stored) return fail(stored.reason());
    a.say(description(made));
    return true;
}

constexpr std::string_view bad_pick = "Specify a valid object or value.";

Talk<PickedObject> ask_source(RuleCommand command) {
    Prompt next = ask::object(command.source).that_is({command.leads}).else_say(bad_pick);
    for (;;) {
        Answer a = co_await next;
        const auto list = list_here(a);
        if (list) co_return a.object();
        a.refuse(list.reason());
    }
}

constexpr std::string_view another_target = "Select another, unlocked object.";

/// Returns the reason why the picked object can't be the target, which is the object that the
/// constraint moves. Returns an empty text if it can.
std::string objection_to_target(const Answer& a, const Draft& draft) {
    const auto list = list_here(a);
    if (!list) return list.reason();
    const bool is_source = draft.source && draft.source->index == a.object().index;
    return std::string(is_source ? another_target : "");
}

}  // namespace

Conversation constrain(CommandStart start) {
    const RuleCommand command = *std::ranges::find(all_commands, start.name, &RuleCommand::name);
    Draft draft{.rule = command.rule, .source = {}, .target = {}};
    if (command.source) draft.source = co_await ask_source(command);

    const PickRule unlocked{pick::unlocked.met, another_target};
    Prompt ask_target =
        ask::object(command.target).that_is({unlocked, command.follows}).else_say(bad_pick);
    for (;;) {
        Answer a = co_await ask_target;
        const std::string objection = objection_to_target(a, draft);
        if (!objection.empty()) {
            a.refuse(objection);
            continue;
        }
        draft.target = a.object();
        if (command.value) break;
        if (add(a, draft)) co_return;
    }
    Prompt ask_value = value_prompt(command.value, command.rule, bad_pick).else_say(bad_pick);
    for (;;) {
        Answer a = co_await ask_value;
        if (add(a, draft, a.number())) co_return;
    }
}

// --- PARAMETERS --------------------------------------------------------------------

namespace {

constexpr std::string_view bad_choice = "Choose List, Edit or Delete.";

auto find_number(std::vector<Constraint>& list, double number) {
    return std::ranges::find(list, number, [](const Constraint& constraint) {
        return static_cast<double>(constraint.number);
    });
}

/// Returns the id of an object of this constraint that was erased, or joined to another object.
/// Returns nothing if both objects still exist.
///
/// The value of a constraint with a missing object can't be changed, because that would have no
/// effect until UNDO restores the object.
std::optional<std::uint64_t> lost_object(const Document& document, const Constraint& constraint) {
    constraints::Places places;
    constraints::find_objects(document, {constraint}, places);
    const auto find = [&](std::uint64_t id) {
        const auto place = places.find(id);
        return place == places.end() ? nullptr : document.entity(place->second);
    };
    const Entity* target = find(constraint.target);
    if (!target || !can_follow(constraint.rule, *target)) return constraint.target;
    const Entity* source = constraint.source ? find(*constraint.source) : nullptr;
    return is_alive(constraint, target, source) ? std::nullopt : constraint.source;
}

Conversation change_value(double number, Rule rule) {
    const char* const question = std::ranges::find(all_commands, rule, &RuleCommand::rule)->value;
    Prompt next = value_prompt(question, rule, "Enter a positive value.").else_say(bad_choice);
    for (;;) {
        Answer a = co_await next;
        auto list = list_here(a);
        if (!list) {
            a.refuse(list.reason());
            continue;
        }
        const auto chosen = find_number(*list, number);
        if (chosen == list->end()) {
            a.refuse("Unknown number.");
            continue;
        }
        if (const auto lost = lost_object(a.document(), *chosen)) {
            a.refuse(message("Object {} was deleted or joined to another object.", *lost));
            continue;
        }
        chosen->value = a.number();
        const Outcome stored = constraints::store(a.edit(), *list, chosen->target);
        if (stored) co_return;
        a.refuse(stored.reason());
    }
}

Conversation edit_or_delete(bool edits) {
    Prompt next = ask::number("Enter constraint number:").else_say(bad_choice);
    for (;;) {
        Answer a = co_await next;
        auto list = list_here(a);
        if (!list) {
            a.refuse(list.reason());
            continue;
        }
        const auto chosen = find_number(*list, a.number());
        if (chosen == list->end()) {
            a.refuse("Unknown constraint.");
        } else if (!edits) {
            list->erase(chosen);
            const Outcome stored = constraints::store(a.edit(), *list);
            if (stored) co_return;
            a.refuse(stored.reason());
        } else if (!std::ranges::find(all_commands, chosen->rule, &RuleCommand::rule)->value) {
            a.refuse("Geometric constraints have no editable value.");
        } else {
            double number = a.number();
            co_return co_await change_value(number, chosen->rule);
        }
    }
}

}  // namespace

Conversation parameters(CommandStart) {
    Prompt next =
        ask::option("Parameters", {"List", "Edit", "Delete"}).or_enter().else_say(bad_choice);
    for (;;) {
        Answer a = co_await next;
        const auto list = list_here(a);
        if (!list) {
            a.refuse(list.reason());
            continue;
        }
        if (a.chose("Edit") || a.chose("Delete")) {
            bool edits = a.chose("Edit");
            co_return co_await edit_or_delete(edits);
        }
        if (list->empty()) a.say("No constraints in this drawing.");
        for (const Constraint& constraint : *list) a.say(description(constraint));
        co_return;
    }
}

}  // namespace quv::commands
