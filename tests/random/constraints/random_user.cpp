/*
 * Runs a random session in which constraints are added and objects are edited, and describes the
 * first thing that goes wrong. edit() performs the same action twice: on a copy without
 * constraints in `other_`, and on the real drawing in `app_`. judge() then compares the drawing
 * before, the result without constraints and the result with them, so that a difference has to be
 * explained by a constraint. The checks call expect(), which keeps the first complaint and thereby
 * ends the loop in run(). `near_`, `unmet_` and two flags carry knowledge from one step to the
 * next.
 */
#include "random_user.h"

#include <algorithm>
#include <cmath>

#include "app/drawings/steps.h"
#include "app/input/command_line.h"
#include "app/properties/properties.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/modify/grip_edit.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/geometry/geom.h"

namespace quv::random_constraints {
namespace {

using constraints::Rule;

constexpr std::size_t actions = 60, most_objects = 25;
// The order must be that of Rule, because constrain() uses one random index both for the command
// and, through a cast, for the rule.
constexpr std::string_view commands[] = {"GCCOINCIDENT", "GCPARALLEL", "GCTANGENT",
                                         "DCLINEAR",     "DCRADIUS",   "DCANGULAR"};
constexpr std::string_view objections[] = {
    "Constrained object ", "The selected geometry cannot accept this constraint.",
    "Select a nonzero reference line.", "This dependency would form a cycle."};

bool is_objection(std::string_view line) {
    return std::ranges::any_of(objections, [&](auto start) { return line.starts_with(start); });
}

// Has the id, shape and layer, but not the color, so drawings that differ only in a color have
// equal texts.
std::string text_of(const Entity& entity) {
    return message("{}: {}{}", entity.id, record_text(entity.geom),
                   entity.layer == 0 ? "" : " on the other layer");
}
// Has the slot indices and the list of constraints as well, so two equal texts mean that the
// objects, their places in the store and the constraints agree. The checks of refused edits and of
// undo rely on that.
std::string text_of(const Document& document) {
    std::string text;
    document.entities.for_each([&](EntityIndex index, const Entity& entity) {
        text += message("\n    {} {}", index, text_of(entity));
    });
    const Json* list = document.settings.find(constraints::settings_key);
    return text + "\n    " + (list ? json_text(*list) : "");
}

/// Returns the tolerance for comparing two points. It grows with the coordinates of the drawing,
/// because rounding errors do.
double point_tolerance(const Document& document) {
    // Coordinates up to 500,000 give the lower limit of 1e-8. At 5,300,000, the tolerance is 2e-14
    // * 5,300,000 = 1.06e-7.
    double largest = 0;
    document.entities.for_each([&](EntityIndex, const Entity& entity) {
        for (const P p : geom::entity_key_points(entity.geom)) {
            largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
        }
    });
    return std::max(1e-8, 2e-14 * largest);
}

/// Returns the ids of the objects in `now` that are new or have changed their shape since `before`.
std::set<std::uint64_t> apart(const Document& now, const Document& before) {
    std::set<std::uint64_t> ids;
    now.entities.for_each([&](EntityIndex index, const Entity& object) {
        const Entity* old = before.entity(index);
        // An object is compared with the one that had the same index. Erased objects don't appear
        // in the result, since the loop goes through `now`.
        if (!old || record_text(old->geom) != record_text(object.geom)) ids.insert(object.id);
    });
    return ids;
}

/// Whether an edit has only shortened or removed lines, and has neither lengthened nor moved any
/// line.
bool only_cuts(const Document& before, const Document& now) {
    const double near = point_tolerance(before);
    bool only = true;
    before.entities.for_each([&](EntityIndex index, const Entity& old) {
        const Entity* left = now.entity(index);
        const Line *whole = old.as<Line>(), *piece = left ? left->as<Line>() : nullptr;
        if (!whole || !piece) return;
        for (const P end : {piece->a, piece->b}) {
            // An end lies on the old line if its distances to both old ends add up to the old
            // length. For a line from 0 to 10, an end at 4 gives 4 + 6 = 10, but one at 12 gives
            // 12 + 2 = 14.
            const double around = distance(whole->a, end) + distance(end, whole->b);
            only = only && around <= distance(whole->a, whole->b) + near;
        }
    });
    return only;
}

}  // namespace

// The random choices start from the seed, so a session that fails can be repeated by its number.
// The four places put the drawing near the origin, far from it, where rounding errors are larger,
// and make it tiny or huge.
RandomConstraintUser::RandomConstraintUser(std::uint64_t seed) : random_(seed) {
    const struct {
        P origin;
        double size;
    } places[] = {{{}, 50}, {{5'000'000, 5'300'000}, 50}, {{}, 0.05}, {{}, 2'000'000}};
    const auto& place = places[below(4)];
    origin_ = place.origin;
    size_ = place.size;
    Document document;
    // turn_lock(), draw() and keeps_shape() rely on this layer having the index 1.
    document.layers.push_back({.name = "Other"});
    layout::default_layouts(document);
    app_.drawings[0] = std::make_unique<Drawing>(std::move(document));
    app_.update_after_change(app_.space(), {.everything = true});
}

std::string RandomConstraintUser::run() {
    for (std::size_t i = 0; i < actions && complaint_.empty(); ++i) {
        // expect() quotes the log, so it should hold just the messages of the present action.
        // judge() also searches it for objections.
        app_.log.clear();
        try {
            if (drawing().entities.live_count() < 6) draw();
            switch (below(16)) {
                case 0:
                    turn_lock();
                    break;
                case 1:
                    change_space();
                    break;
                case 2:
                    travel();
                    break;
                case 3:
                    reopen();
                    break;
                case 4:
                case 5:
                case 6:
                case 7:
                    constrain();
                    break;
                default:
                    edit();
            }
            if (below(3) == 0) check_scene();
        } catch (const std::exception& thrown) {
            expect(false, message("thrown: {}", thrown.what()));
        }
    }
    return complaint_;
}

// --- random choices ------------------------------------------------------------

double RandomConstraintUser::between(double low, double high) {
    // Keeps 53 random bits, as many as a double holds exactly, and divides them by 2^53. This
    // gives a fraction from 0 to just below 1.
    return low + (high - low) * static_cast<double>(random_() >> 11) * 0x1p-53;
}

P RandomConstraintUser::point() {
    const auto coordinate = [&] {
        // Half of the coordinates are rounded to tenths of the size, so that equal coordinates,
        // and with them touching or parallel lines, turn up more often. For example, 3.7 becomes
        // 0.4, which is 20 at a size of 50.
        return below(2) == 0 ? between(-1, 1) : std::round(between(-10, 10)) / 10;
    };
    const double x = coordinate(), y = coordinate();
    return origin_ + P{x, y} * size_;
}

EntityIndex RandomConstraintUser::object() {
    const Picks all = drawing().indices_matching([](const Entity&) { return true; });
    return all[below(all.size())];
}

Picks RandomConstraintUser::objects() {
    Picks some;
    for (std::size_t i = below(4) + 1; i > 0; --i) some.push_back(object());
    const EntityIndex next = some.back() + 1;
    if (drawing().entity(next)) some.push_back(next);
    std::ranges::sort(some);
    some.erase(std::unique(some.begin(), some.end()), some.end());
    return below(8) > 0 ? some : drawing().indices_matching([](const Entity&) { return true; });
}

PickedObject RandomConstraintUser::picked() {
    const EntityIndex index = object();
    const std::vector<P> points = geom::entity_key_points(drawing().entity(index)->geom);
    return {index, points.empty() ? point() : points[below(points.size())] + P{1, 2} * near_};
}

// --- actions -------------------------------------------------------------------

void RandomConstraintUser::Action::act(App& app) const {
    app.space().selection.clear();
    if (other) return other(app);
    app.start(command);
    for (const CommandInput& answer : answers) {
        // A command may end before it has used its answers, for example if it refuses an object.
        // The rest must not be fed then, and cancel() ends a command that still waits.
        if (app.active) app.feed(answer);
    }
    app.cancel();
}

void RandomConstraintUser::draw() {
    for (int i = 0; i < 10; ++i) {
        const std::size_t kind = below(8);
        P a = point(), b = point();
        // Half of the lines continue the last line or overlap it, so that JOIN finds something to
        // join.
        const EntityStore& present = drawing().entities;
        // size() also counts the slots of erased objects, so the last slot can be empty.
        const Entity* last = present.size() > 0 ? drawing().entity(present.size() - 1) : nullptr;
        const Line* line = last && !last->is_construction_line() ? last->as<Line>() : nullptr;
        if (line && below(2) == 0) {
            a = below(4) > 0 ? line->b : midpoint(line->a, line->b);
            // The new line keeps the direction of the old one and has 60 to 100 percent of its
            // length. If it starts at the midpoint, it overlaps the old line and still ends at
            // least a tenth of the length beyond it.
            b = a + (line->b - line->a) * between(0.6, 1);
            if (below(2) == 0) std::swap(a, b);
        }
        const double radius = between(0.01, 0.5) * size_, start = between(0, 6);
        app_.edit("Draw", [&](EditContext& edit) {
            Entity made = edit.new_entity(kind < 4    ? Geom(Line{a, b})
                                          : kind == 4 ? Geom(Point{a})
                                          : kind == 5 ? Geom(Arc{a, radius, start, start + 2})
                                                      : Geom(Circle{a, radius}));
            if (made.as<Line>() && below(8) == 0) {
                // `a` becomes the midpoint, which is also the point that strays() compares for
                // lines that are endless both ways. The flag with the value false marks such
                // lines.
                const P way = unit_towards(a, b) * 100'000;
                made.geom = Line{a - way, a + way};
                made.props.set_flag("constructionRay", false);
            }
            made.layer = below(3) == 0 ? 1 : 0;
            edit.add_entity(std::move(made));
        });
    }
    done_.emplace_back("drawn");
}

// Adds a constraint through its command and compares the outcome with a prediction. can_add() says
// beforehand whether the program has a reason to refuse. A refusal needs such a reason and must
// leave the drawing as it was; an accepted constraint goes on to judge().
void RandomConstraintUser::constrain() {
    const Document before = drawing();
    const std::vector<Constraint> list_before = list();
    const std::size_t steps = app_.drawing().steps.undo.size();
    const std::size_t rule = below(std::size(commands));
    Constraint wanted{.rule = static_cast<Rule>(rule)};
    Action action{commands[rule], {}, {}};
    PickedObject source = picked(), target = picked();
    for (int i = 0; i < 20; ++i) {  // only few pairs of objects suit the constraint
        // If no suitable pair turns up in 20 tries, the last one is used unchecked, so refusals
        // get tested too.
        if (fits({wanted, drawing().entity(target.index), drawing().entity(source.index)})) break;
        source = picked(), target = picked();
    }
    if (wanted.rule != Rule::Linear && wanted.rule != Rule::Radius) {
        action.answers.emplace_back(source);
        wanted.source = drawing().entity(source.index)->id;
    }
    action.answers.emplace_back(target);
    wanted.target = drawing().entity(target.index)->id;
    // Adding 0.0 turns a negative zero into a plain one: std::round(-0.3) is -0.0.
    const double value = wanted.rule == Rule::Angular ? std::round(between(-180, 180)) + 0.0
                                                      : between(0.1, 1) * size_;
    action.answers.emplace_back(value);

    // Has to be asked before the command runs, since afterwards the new constraint itself would
    // count as present.
    const bool possible = can_add(wanted);
    done_.push_back(message("{} {} to {}", action.command, wanted.target,
                            wanted.source ? std::to_string(*wanted.source) : "itself"));
    action.act(app_);
    if (list().size() == list_before.size()) {
        expect(!possible, "a sound constraint is refused");
        expect(text_of(before) == text_of(drawing()), "a refused constraint has changed something");
        return;
    }
    // judge() would take an objection in the log as a sign that the constraints can't be checked.
    // Clearing the log makes it check them.
    app_.log.clear();
    directions_stay_ = nothing_follows_ = false;
    // Nothing was edited, so the drawing before also serves as the result without constraints.
    // Objects may then differ from it only in what constraints control.
    judge(before, before, steps);
}

RandomConstraintUser::Action RandomConstraintUser::any_command() {
    const Picks some = objects();
    const P a = point(), b = point(), c = point(), d = point();
    const double small = between(0.01, 0.3) * size_;
    const PickedObject one = picked(), other = picked();
    const double angles[] = {90, 180, -90, between(-180, 180)};
    const Option yes_or_no{below(3) == 0 ? "No" : "Yes"};
    const Action all[] = {
        {"MOVE", {some, a, b}, {}},
        {"ROTATE", {some, a, angles[below(4)]}, {}},
        {"SCALE", {some, a, between(0.3, 3)}, {}},
        {"MIRROR", {some, a, b, yes_or_no}, {}},
        {"MIRROR", {some, a, P{a.x, b.y}, yes_or_no}, {}},
        {"ALIGN", {some, a, b, c, d, yes_or_no}, {}},
        {"STRETCH", {a, b, c, d}, {}},
        {"TRIM", {one}, {}},
        {"EXTEND", {one}, {}},
        {"BREAK", {one, a}, {}},
        {"BREAKATPOINT", {one, a}, {}},
        {"LENGTHEN", {Option{"Delta"}, small, one}, {}},
        {"FILLET", {Option{"Radius"}, small / 10, one, other}, {}},
        {"CHAMFER", {Option{"Distance"}, small / 10, small / 10, one, other}, {}},
        {"OFFSET", {small, one, a}, {}},
        {"COPY", {some, a, b}, {}},
        {"ERASE", {Picks{one.index}}, {}},
        {"REVERSE", {some}, {}},
        {"JOIN", {some}, {}},
        {"PEDIT", {one, Option{"Yes"}}, {}},
        {"EXPLODE", {some}, {}},
        {"OVERKILL", {some}, {}},
        {"DRAWORDER", {some, Option{"Front"}}, {}},
        {"MATCHPROP", {one, some}, {}},
    };
    // PEDIT turns lines into polylines, which can't have constraints. So it is chosen less often.
    const Action& chosen = all[below(std::size(all))];
    return chosen.command == "PEDIT" && below(3) > 0 ? all[0] : chosen;
}

/// Returns a random edit that the user would make with a grip or in the Properties palette.
RandomConstraintUser::Action RandomConstraintUser::any_other_edit() {
    // The functions below capture their values by copy, since edit() runs them after this one has
    // returned, and twice, in two apps. The index means the same object in both, because one
    // drawing starts as a copy of the other.
    const EntityIndex index = object();
    const P to = point();
    if (below(3) == 0) {
        const auto color = Color::aci(static_cast<std::uint8_t>(below(7) + 1));
        return {"a color", {}, [=](App& app) {
                    properties::change(app, {index},
                                       {.write = [=](Entity& entity) { entity.color = color; },
                                        .only_looks = true});
                }};
    }
    const std::vector<P> points = geom::entity_key_points(drawing().entity(index)->geom);
    if (below(2) == 0 && !points.empty()) {
        const std::size_t number = below(points.size());
        return {"a grip", {}, [=, at = points[number]](App& app) {
                    app.start("GRIP", commands::grip_edit(app.space().doc, {index, number, at}));
                    app.feed(to);
                    app.cancel();
                }};
    }
    const std::span<const Property> all = properties::geometry();
    const Property* property = &all[below(all.size())];
    const std::string value = format_shortest(between(0.1, 1) * size_ + origin_.x);
    return {property->key, {}, [=](App& app) {
                app.space().selection.set({index});
                if (property->write && property->is_typed_number()) {
                    properties::enter(app, *property, value, EditRun());
                }
            }};
}

/// Whether the edit itself leaves all constraints met, so that no object has to follow. This is the
/// case if all objects have moved together, or if lines were only joined or cut.
bool RandomConstraintUser::keeps_shape(const Action& action, const Document& edited) {
    const auto is_one_of = [&](std::initializer_list<std::string_view> commands) {
        return std::ranges::count(commands, action.command) > 0;
    };
    if (is_one_of({"JOIN", "OVERKILL", "PEDIT"})) return true;
    if (is_one_of({"TRIM", "BREAK", "BREAKATPOINT", "FILLET", "CHAMFER"})) {
        // FILLET and CHAMFER can also lengthen lines up to their corner, so the result has to be
        // looked at.
        return !changes_fixed_length(edited, true) && only_cuts(drawing(), edited);
    }
    if (!is_one_of({"MOVE", "ROTATE", "MIRROR", "COPY", "REVERSE"})) return false;
    // Objects on a locked layer would stay behind, and so would those that weren't picked. In both
    // cases the rest could move away from them.
    return !drawing().layers[1].locked &&
           std::get<Picks>(action.answers.front()).size() == drawing().entities.live_count();
}

bool RandomConstraintUser::changes_fixed_length(const Document& edited, bool by_erasing) {
    // The bound constraints point into the present drawing, so this has to be called before the
    // action runs in `app_`.
    return std::ranges::any_of(bound_constraints(), [&](const BoundConstraint& bound) {
        if (bound.constraint.rule != Rule::Linear) return false;
        const Picks found = edited.indices_matching(
            [&](const Entity& entity) { return entity.id == bound.target->id; });
        if (found.empty()) return by_erasing;
        const Line *was = bound.target->as<Line>(), *now = edited.entity(found.front())->as<Line>();
        return std::abs(distance(now->a, now->b) - distance(was->a, was->b)) > near_;
    });
}

/// Checks the constraints that JOIN has to pass on. If an object followed the end of a line, and
/// the joined line has the same end, the object must follow the joined line.
void RandomConstraintUser::check_joined(const std::vector<Constraint>& before,
                                        const Document& old) {
    // For example, lines from 0 to 10 and from 10 to 15 become one from 0 to 15 with the id of the
    // first. An object that followed the end of the second line at 15 must now have the first line
    // as its source, under the same constraint number.
    const auto now = list();
    const auto find_old = [&](std::uint64_t id) {
        const Picks found =
            old.indices_matching([&](const Entity& entity) { return entity.id == id; });
        return found.empty() ? nullptr : old.entity(found.front());
    };
    for (const Constraint& constraint : before) {
        if (constraint.rule != Rule::Coincident || unmet_.contains(constraint.number)) continue;
        const Entity *source = find_old(*constraint.source), *target = find(constraint.target);
        if (!source) continue;
        const Line* line = source->as<Line>();
        const Entity *was = find_old(constraint.target), *still = find(source->id);
        if (!line || !target || !takes({constraint, was, source})) continue;
        if (still && record_text(still->geom) == record_text(source->geom)) continue;
        if (record_text(was->geom) != record_text(target->geom)) continue;
        const P end = constraint.source_end ? line->b : line->a;
        const Picks wholes = drawing().indices_matching([&](const Entity& entity) {
            const Line* whole = entity.as<Line>();
            const Entity* part = whole ? find_old(entity.id) : nullptr;
            return part && record_text(part->geom) != record_text(entity.geom) &&
                   std::min(distance(whole->a, end), distance(whole->b, end)) <= near_;
        });
        if (wholes.empty()) continue;
        const std::uint64_t whole = drawing().entity(wholes.front())->id;
        const bool goes_on = std::ranges::any_of(now, [&](const Constraint& present) {
            return present.number == constraint.number && present.source == whole;
        });
        Constraint wanted = constraint;
        wanted.source = whole;
        // Passing the constraint on could make an object follow itself through others. In this
        // case its loss is accepted.
        expect(goes_on || closes_cycle(wanted),
               message("constraint {} is lost in a join", constraint.number));
    }
}

void RandomConstraintUser::edit() {
    const Document before = drawing();
    const std::size_t steps = app_.drawing().steps.undo.size();
    Action action = any_command();
    if (below(4) == 0) action = any_other_edit();
    std::string on;
    for (const CommandInput& answer : action.answers) {
        if (const auto* picks = std::get_if<Picks>(&answer)) {
            for (const EntityIndex i : *picks) on += message(" {}", before.entity(i)->id);
        }
        if (const auto* pick = std::get_if<PickedObject>(&answer)) {
            on += message(" {}", before.entity(pick->index)->id);
        }
    }
    done_.push_back(std::string(action.command) + on);

    // This copy has the same objects in the same slots but no constraints, so the picks of the
    // action suit both drawings.
    Document free = before;
    free.settings.erase(constraints::settings_key);
    other_.drawings[0] = std::make_unique<Drawing>(std::move(free));
    other_.update_after_change(other_.space(), {.everything = true});
    action.act(other_);
    const Document& edited = other_.drawing().model.doc;
    const bool is_corner = action.command == "FILLET" || action.command == "CHAMFER";
    constexpr std::string_view cuts[] = {"TRIM",     "EXTEND", "BREAK",  "BREAKATPOINT",
                                         "LENGTHEN", "FILLET", "CHAMFER"};
    const bool is_cut = std::ranges::count(cuts, action.command) > 0;
    // These commands must not change a length that Linear fixes. Others, such as SCALE, are
    // carried out, and judge() then requires the constraint to hold.
    const bool is_refused =
        (is_cut || action.command == "STRETCH") && changes_fixed_length(edited, is_corner);
    // Must be decided before the action runs in `app_`, because it compares the drawing as it is
    // now with `edited`. If a constraint was already unmet or stuck, an object may still have a
    // reason to move by itself.
    nothing_follows_ = unmet_.empty() && !is_stuck() && keeps_shape(action, edited);
    const std::vector<Constraint> constraints_before = list();
    action.act(app_);
    if (is_refused) {
        expect(text_of(drawing()) == text_of(before), "an edit has changed a fixed length");
        expect(app_.drawing().steps.undo.size() == steps, "a refused edit is a step");
        return;
    }
    // A cut changes the length of a line but doesn't turn it around, so check_object() can demand
    // that directions aren't reversed.
    directions_stay_ = unmet_.empty() && is_cut;
    if (action.command == "JOIN") check_joined(constraints_before, before);
    judge(before, edited, steps);
}

void RandomConstraintUser::travel() {
    for (std::size_t i = below(5); i > 0; --i) steps::undo(app_);
    for (std::size_t i = below(5); i > 0; --i) steps::redo(app_);
    done_.emplace_back("UNDO and REDO");
    // Older states can have unmet constraints. What is found here becomes the new baseline and
    // isn't blamed on the next edit.
    accept_what_is_unmet();
}

void RandomConstraintUser::turn_lock() {
    app_.edit("Lock", [](EditContext& edit) { edit.layers_mut()[1].locked ^= true; });
    done_.emplace_back("the other layer locked or unlocked");
}

void RandomConstraintUser::change_space() {
    done_.emplace_back("into a viewport or out");
    // Has to be read first, since the next call leaves the layout. From a layout the way leads
    // back to the model, otherwise on into a viewport.
    const bool inside = app_.drawing().shown != Drawing::Shown::Model;
    sheets::activate_layout(app_, {});
    if (inside) return;
    sheets::activate_layout(app_, drawing().layouts[0].number);
    sheets::enter_active_viewport(app_);
    expect(!app_.drawing().on_paper(), "there is no viewport");
}

void RandomConstraintUser::reopen() {
    done_.emplace_back("saved and opened");
    const std::string text = io_json::write_drawing(app_.drawing().snapshot());
    auto read = outside::load(text, outside::Format::Native);
    if (!read) return expect(false, "the saved drawing cannot be read");
    // The objects are compared as a set, since the file has them in another order: the draw order.
    const auto objects = [](const Document& document) {
        std::set<std::string> all;
        document.entities.for_each(
            [&](EntityIndex, const Entity& entity) { all.insert(text_of(entity)); });
        return all;
    };
    expect(objects(drawing()) == objects(read->document), "the file has other objects");
    const auto before = list();
    app_.drawings[0] = std::make_unique<Drawing>(std::move(read->document));
    app_.update_after_change(app_.space(), {.everything = true});
    expect(list() == before, "the file has other constraints");
}

// --- checks --------------------------------------------------------------------

std::vector<Constraint> RandomConstraintUser::list() {
    auto read = constraints::read_list(drawing().settings);
    if (!read) throw std::runtime_error(read.reason());
    return *read;
}

const Entity* RandomConstraintUser::find(std::uint64_t id) {
    const Picks found =
        drawing().indices_matching([&](const Entity& entity) { return entity.id == id; });
    expect(found.size() < 2, "two objects have one id");
    return found.empty() ? nullptr : drawing().entity(found.front());
}

std::vector<BoundConstraint> RandomConstraintUser::bound_constraints() {
    std::vector<BoundConstraint> all;
    for (const Constraint& constraint : list()) {
        const Entity* target = find(constraint.target);
        const Entity* source = constraint.source ? find(*constraint.source) : nullptr;
        // Skips constraints that have lost an object. A missing source is normal for Linear and
        // Radius, which name none. The next line skips objects whose type no longer suits the
        // rule, for example after PEDIT.
        if (!target || (!source && constraint.source)) continue;
        if (takes({constraint, target, source})) all.push_back({constraint, target, source});
    }
    return all;
}

// Tells whether at least one constraint can't be enforced, because its target is on a locked layer
// or a line has no direction. In this state, judge() accepts that objects don't follow, and
// constrain() accepts a refusal.
bool RandomConstraintUser::is_stuck() {
    return std::ranges::any_of(bound_constraints(), [&](const BoundConstraint& bound) {
        return drawing().layer_of(*bound.target).locked || !fits(bound);
    });
}

bool RandomConstraintUser::closes_cycle(const Constraint& wanted) {
    const std::vector<BoundConstraint> all = bound_constraints();
    std::set<std::uint64_t> led{wanted.target};
    // Adds what follows the target, directly or through others, until a pass adds nothing. If 2
    // follows 1 and 3 follows 2, a wanted constraint of target 1 to source 3 gives the set 1, 2,
    // 3. It contains the source, so there would be a cycle. An object as its own source counts
    // too, since the set starts with the target.
    for (std::size_t before = 0; before < led.size();) {
        before = led.size();
        for (const BoundConstraint& bound : all) {
            if (bound.source && led.contains(bound.source->id)) led.insert(bound.target->id);
        }
    }
    return wanted.source && led.contains(*wanted.source);
}

bool RandomConstraintUser::can_add(const Constraint& wanted) {
    const Entity* target = find(wanted.target);
    const Entity* source = wanted.source ? find(*wanted.source) : nullptr;
    return fits({wanted, target, source}) && !drawing().layer_of(*target).locked && !is_stuck() &&
           !closes_cycle(wanted) && std::ranges::none_of(list(), [&](const Constraint& present) {
               return present.target == wanted.target &&
                      constraints::same_group(present.rule, wanted.rule);
           });
}

void RandomConstraintUser::expect(bool so, std::string_view what) {
    if (so || !complaint_.empty()) return;
    const std::size_t first = done_.size() - std::min<std::size_t>(done_.size(), 8);
    complaint_ = message(
        "{}\n  after {}\n    {}", what,
        join(std::vector(done_.begin() + static_cast<std::ptrdiff_t>(first), done_.end()), ", "),
        whole_text(app_.log));
}

/// Whether an edit has moved only one end of a line, and a constraint holds this end where it was.
/// The constraint then moves this end back and leaves the other one alone.
bool RandomConstraintUser::pulls_away(const BoundConstraint& bound, const Entity& was,
                                      const Entity& edited) const {
    const Line *before = was.as<Line>(), *now = edited.as<Line>();
    if (bound.constraint.rule != Rule::Coincident || !before || !now) return false;
    // For example, a line from (0, 0) to (10, 0) has its start held, and STRETCH moves the start
    // to (0, 5). The other end is the same, and the constraint held before but doesn't now, so
    // judge() expects the old line back.
    return (bound.constraint.target_end ? before->a == now->a : before->b == now->b) &&
           holds({bound.constraint, &was, bound.source}) &&
           !holds({bound.constraint, &edited, bound.source});
}

void RandomConstraintUser::judge(const Document& before, const Document& edited,
                                 std::size_t steps) {
    const bool held_back = std::ranges::any_of(app_.log, is_objection, &LogLine::text);
    if (held_back) expect(is_stuck(), "objects don't follow, without a reason");
    const Document& now = drawing();
    near_ = std::max(point_tolerance(now), point_tolerance(edited));
    expect(now.entities.size() == edited.entities.size(), "constraints have changed the edit");
    moved_ = apart(now, before);
    edited_ = apart(edited, before);
    // If objects were held back, no constraint is checked and none excuses a difference, so the
    // objects have to be where the edit alone has put them.
    const std::vector<BoundConstraint> all =
        held_back ? std::vector<BoundConstraint>() : bound_constraints();
    for (EntityIndex i = 0; i < now.entities.size(); ++i) {
        const Entity *object = now.entity(i), *alone = edited.entity(i);
        expect(!object == !alone, "constraints have changed which objects there are");
        if (!object || !alone) continue;
        const Entity* was = before.entity(i);
        const bool goes_back = was && std::ranges::any_of(all, [&](const BoundConstraint& bound) {
                                   return bound.target == object && pulls_away(bound, *was, *alone);
                               });
        check_object(*object, goes_back ? *was : *alone, all);
    }
    for (const BoundConstraint& bound : all) {
        const bool touched = moved_.contains(bound.target->id) ||
                             (bound.source && moved_.contains(bound.source->id));
        // If a constraint was unmet before and its objects haven't changed, this edit isn't to
        // blame. Once one of them has changed, the constraint has to hold.
        if (!touched && unmet_.contains(bound.constraint.number)) continue;
        expect(holds(bound), message("constraint {} does not hold", bound.constraint.number));
    }
    if (!complaint_.empty()) {
        complaint_ += "\n  before" + text_of(before) + "\n  edited" + text_of(edited) + "\n  now" +
                      text_of(now);
    }
    accept_what_is_unmet();
    check_steps(before, app_.drawing().steps.undo.size() - steps);
}

void RandomConstraintUser::check_object(const Entity& object, const Entity& edited,
                                        const std::vector<BoundConstraint>& all) {
    std::vector<BoundConstraint> own;
    std::ranges::copy_if(all, std::back_inserter(own),
                         [&](const BoundConstraint& bound) { return bound.target == &object; });
    // If nothing has to follow, the object's own constraints excuse nothing, and its whole shape
    // is compared.
    const double away =
        strays(object, edited, nothing_follows_ ? std::vector<BoundConstraint>() : own);
    // The tolerance is larger for long lines, because turning them moves their ends by more than
    // the usual rounding errors. It is also larger after JOIN, which joins lines that don't quite
    // touch.
    const Line* line = object.as<Line>();
    const double reach = line ? std::max(1.0, distance(line->a, line->b) / size_) : 1;
    const double loosely = nothing_follows_ ? 1e-6 * std::max(1.0, size_) : 0;
    expect(!(away > std::max(10 * near_, loosely) * reach),
           message("object {} is {} from where it was put", object.id, format_shortest(away)));
    for (const BoundConstraint& bound : own) {
        const bool parallel = bound.constraint.rule == Rule::Parallel;
        if (!parallel && bound.constraint.rule != Rule::Angular) continue;
        if (unmet_.contains(bound.constraint.number)) continue;
        if (!directions_stay_ && !(parallel && edited_.contains(object.id))) continue;
        const Line &line = *object.as<Line>(), &put = *edited.as<Line>();
        // A line at a right angle to its new direction may turn to either side. All others must not
        // reverse their direction.
        const P now = unit_towards(line.a, line.b), before = unit_towards(put.a, put.b);
        // The dot product of unit vectors is the cosine of the turn: 1 for none, 0 for a right
        // angle, -1 for a reversal. The limit just below 0 allows for rounding errors at a right
        // angle.
        expect(dot(now, before) >= -1e-6, message("line {} was turned around", object.id));
    }
}

void RandomConstraintUser::check_steps(const Document& before, std::size_t made) {
    const std::string now = text_of(drawing());
    if (made > 10) return;  // the drawing has dropped old steps, so `made` has wrapped around
    // If no step was made, the drawing must equal `before` already. The redo below puts the
    // drawing back, so that the session goes on from the edited state.
    for (std::size_t i = 0; i < made; ++i) steps::undo(app_);
    expect(text_of(drawing()) == text_of(before), "undo leaves something changed");
    for (std::size_t i = 0; i < made; ++i) steps::redo(app_);
    expect(text_of(drawing()) == now, "redo brings something else");
}

void RandomConstraintUser::check_scene() {
    const Space& model = app_.drawing().model;
    Scene anew;
    // The scene that the app has kept through the edits must have the same bounds as one built
    // from nothing. Both get the same tolerance and toggles, so that these can't cause a
    // difference.
    anew.rebuild(model.doc, {model.scene.tolerance()}, app_.toggles);
    model.doc.entities.for_each([&](EntityIndex index, const Entity& entity) {
        expect(model.scene.bounds(index) == anew.bounds(index),
               message("the scene has object {} somewhere else", entity.id));
    });
}

void RandomConstraintUser::accept_what_is_unmet() {
    // judge() excuses the constraints in this set until one of their objects changes. As long as
    // the set isn't empty, edit() also leaves its two stricter checks off.
    unmet_.clear();
    for (const BoundConstraint& bound : bound_constraints()) {
        if (!holds(bound)) unmet_.insert(bound.constraint.number);
    }
}

}  // namespace quv::random_constraints
