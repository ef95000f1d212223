/*
 * Reads and changes the properties that selected objects have in common. `selected` keeps a
 * summary of the selection, and `common` stores the outcome of each comparison in that summary.
 * Changes from `set` and `enter` pass through `set_each` to `change`, which drops objects that
 * can't take them and edits the rest in an undo step. If nothing is selected, the same functions
 * read and set the defaults for new objects. They share `app.properties`, which holds the
 * restriction to one type, the message for the user and the current series of changes.
 */
#include "app/properties/properties.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "app/app.h"
#include "app/layers/layer_edits.h"
#include "app/properties/typed_values.h"
#include "base/tasks.h"
#include "base/text.h"
#include "display/tess/tess.h"
#include "display/tess/unit.h"
#include "model/annotation.h"
#include "model/geometry/geom.h"
#include "model/layouts/layout.h"

namespace quv::properties {
namespace {

constexpr std::string_view step = "Properties";

// Raising `shown` also ends a series of button presses, since `run_of_presses` compares this
// number.
void begin_anew(PropertyViews& views) {
    views.message.clear();
    views.vertex = 0;
    ++views.shown;
}

// --- the values that objects have in common ---

/// Returns an object with the layer, colour, linetype and lineweight that new objects get.
Entity new_object(const Document& doc) {
    const Document::CurrentProps current = doc.current_props();
    Entity entity;
    entity.layer = doc.current_layer;
    entity.color = current.color;
    entity.lt = current.lt;
    entity.lw = current.lw;
    return entity;
}

const StyleContext& styles_of(const App& app) {
    return app.space().scene.styles(app.space().doc, app.toggles);
}

/// Returns by how much equal lengths, angles or areas of an object may differ because of rounding
/// errors.
double measure_closeness(const Entity& entity, Property::Kind kind, const StyleContext& styles) {
    const BBox box = tess::bounds(entity, styles);
    // Without valid bounds there is no size to derive a tolerance from, so 0 demands equal values.
    if (!box.valid()) return 0;
    const double tolerance = 2 * geom::point_tolerance({box.min, box.max});
    const double size = std::max(box.width(), box.height());
    if (kind == Property::Kind::Length) return tolerance;
    // Moving a point by `tolerance` at the distance `size` turns a direction by about `tolerance /
    // size` radians. With 0.001 and 100, angles may differ by 0.00001. An object no larger than
    // the tolerance gets 0, which also avoids a division by zero.
    if (kind == Property::Kind::Angle) return size > tolerance ? tolerance / size : 0;
    if (kind != Property::Kind::Area) return 0;
    const auto measures = geom::area_perimeter(entity.geom);
    // Shifting an outline by a small distance changes its area by about that distance times the
    // perimeter. If the geometry yields no perimeter, that of the bounding box takes its place.
    return tolerance * (measures ? measures->second : 2 * (box.width() + box.height()));
}

/// Compares the values that the selected objects have for a property. Returns whether all values
/// are equal, and the value of the first object.
CommonValue compare(const Document& doc, const SelectionSummary& summary, std::string_view type,
                    const Property& property, const StyleContext& styles) {
    // The first object of each type stands for its type here. If one of them lacks the property,
    // the selection has no common value, and the loop over all objects is spared.
    for (const SelectionSummary::Type& each : summary.types) {
        if (!type.empty() && each.name != type) continue;
        if (!property.read(*doc.entity(each.first), styles)) return {};
    }
    // Annotative objects store lengths such as text heights in millimetres of paper.
    const double on_paper = property.is_chosen ? paper_length_factor(doc) : 1;
    // Brings annotative objects to the same unit as the others before they are compared. With a
    // factor of 10, a stored height of 25 counts as 2.5 and equals a plain text of height 2.5.
    const auto shown = [&](EntityIndex index) {
        const Entity& entity = *doc.entity(index);
        auto value = property.read(entity, styles);
        if (on_paper != 1 && value && entity.anno_scales()) std::get<double>(*value) /= on_paper;
        return value;
    };
    const EntityIndex front = summary.objects.front();
    const PropertyValue first = *shown(front);
    const auto is_measured_alike = [&](EntityIndex index, const PropertyValue& value) {
        // Measured numbers get a tolerance that depends on the size of the object. Lengths that
        // users set don't, so that a small but intended difference still shows as varying.
        if (!std::holds_alternative<double>(value) || property.is_chosen) return false;
        double apart = std::get<double>(value) - std::get<double>(first);
        // Angles that differ by full turns are the same direction. Example: 0.001 and 2 pi - 0.001
        // are 2 pi - 0.002 apart, which becomes -0.002.
        if (property.kind == Property::Kind::Angle) apart = std::remainder(apart, 2 * pi);
        return std::abs(apart) <= measure_closeness(*doc.entity(index), property.kind, styles);
    };
    // The flag is atomic because calls of `look_at` may overlap. It changes once, from false to
    // true, and carries no other data, so relaxed loads suffice. A call that still sees the old
    // value merely does one comparison too many.
    std::atomic<bool> varies = false;
    const auto look_at = [&](std::size_t i) {
        if (varies.load(std::memory_order_relaxed)) return;
        const EntityIndex index = summary.objects[i];
        const auto value = shown(index);
        if (value && (same_value(first, *value) || is_measured_alike(index, *value))) return;
        varies = true;
    };
    tasks::for_each_index(summary.objects.size(), look_at, 4096);
    // The value is read again without the conversion in `shown`, so an annotative first object
    // yields its length as stored, in millimetres of paper.
    return {varies ? CommonValue::Varies : CommonValue::Same,
            *property.read(*doc.entity(front), styles)};
}

SelectionSummary::Annotative count_annotative(const Document& doc, const Picks& objects) {
    SelectionSummary::Annotative found;
    std::vector<double> scales;
    for (const EntityIndex index : objects) {
        const auto own = doc.entity(index)->anno_scales();
        if (!own) continue;
        ++found.count;
        for (const double scale : *own) {
            // Scales that went through different calculations may differ in their last digits.
            // Without this tolerance, the list could show the same label twice.
            const auto is_same = [&](double known) { return std::abs(known - scale) <= 1e-9; };
            if (std::ranges::none_of(scales, is_same)) scales.push_back(scale);
        }
    }
    std::ranges::sort(scales, std::greater());
    std::vector<std::string> labels;
    for (const double scale : scales) labels.push_back(layout::scale_label(scale));
    found.scales = join(labels, ", ");
    return found;
}

// --- changes -------------------------------------------------------------------------

/// Makes a value the default for new objects. UNDO does not restore the old default.
void set_default(App& app, const Property& property, const PropertyValue& value) {
    // Writing the value into a blank object lets the property's own `write` turn it into a field,
    // which is then copied from there.
    Entity made;
    property.write(made, value, styles_of(app));
    if (property.key == "layer") return layers::log_refusal(app, layers::draw_on(app, made.layer));
    Document::NewCurrentProps given;
    if (property.key == "color") given.color = made.color;
    if (property.key == "linetype") given.lt = made.lt;
    if (property.key == "lineweight") given.lw = made.lw;
    app.edit(std::string(step), [&](EditContext& edit) { edit.remember_current_props(given); });
}

// Tries `write` on copies and stops at the first object that would differ. An object that changes
// thus passes through `write` here and again in the edit, so `write` must give the same result
// both times and must not count its calls.
bool changes_any(const Document& doc, const Picks& objects,
                 const std::function<void(Entity&)>& write) {
    std::atomic<bool> any = false;
    const auto look_at = [&](std::size_t i) {
        if (any.load(std::memory_order_relaxed)) return;
        Entity changed = *doc.entity(objects[i]);
        write(changed);
        if (changed != *doc.entity(objects[i])) any = true;
    };
    tasks::for_each_index(objects.size(), look_at, 4096);
    return any;
}

/// Returns a function that applies a change to an object. While the user drags a slider, each
/// change is applied to the object as it was before the drag, and not to the result of the previous
/// change. Example: the user drags the number of columns of a table from 10 to 3 and back to 10.
/// The texts in all 10 columns are there again. If something else has changed the object meanwhile,
/// starts from its present state.
std::function<void(Entity&)> from_start(App& app, const PropertyChange& change, EntityIndex index) {
    auto& single = app.properties->run.single;
    const Space& space = app.space();
    const Entity& now = *space.doc.entity(index);
    // The comparison with `left` notices changes from elsewhere, such as UNDO. Without it, the
    // next movement of the slider would bring back an outdated `start` and discard them.
    const bool goes_on =
        single && single->space == space.serial && single->object == index && single->left == now;
    if (!goes_on) single = {space.serial, index, now, now};
    // The function holds references to `change` and to the stored series, so it must be used while
    // both still exist.
    return [&](Entity& entity) {
        entity = single->start;
        change.write(entity);
    };
}

}  // namespace

const SelectionSummary& selected(App& app, Among among) {
    PropertyViews& views = *app.properties;
    const Space& space = app.space();
    // This check comes before the summary is made, because a new selection drops the restriction
    // to a type, and the type is part of the cache key.
    if (views.selection != space.selection.version()) {
        views.selection = space.selection.version();
        views.type.clear();
        begin_anew(views);
    }
    const auto summary = [&](auto& kept, const std::string& type) -> const SelectionSummary& {
        return kept.get({space.moment(), app.drawing().changes, type},
                        [&] { return summarize(space.doc, space.selection.indices(), type); });
    };
    // With a restriction in force, the summary of all objects has a cache of its own. Asking for
    // both in turn then doesn't make each replace the other. Without a restriction, `listed`
    // already covers all objects.
    if (among == Among::Selected && !views.type.empty()) return summary(views.selected, {});
    const auto now = [&]() -> const SelectionSummary& { return summary(views.listed, views.type); };
    // The last object of the chosen type may have gone, for example when the only circle was
    // erased. The restriction is then lifted, and the second call of `now` uses the new, empty
    // type.
    if (now().objects.empty() && !views.type.empty()) show_type(app, "");
    return now();
}

void show_type(App& app, std::string_view type) {
    app.properties->type = type;
    begin_anew(*app.properties);
}

bool shows_one_type(App& app) {
    return selected(app).types.size() < 2 || !app.properties->type.empty();
}

CommonValue common(App& app, const Property& property, Among among) {
    const SelectionSummary& summary = selected(app, among);
    const Document& doc = app.space().doc;
    const StyleContext& styles = styles_of(app);
    if (summary.objects.empty()) {
        const auto value = property.read(new_object(doc), styles);
        return value ? CommonValue{CommonValue::Same, *value} : CommonValue();
    }
    // Results are stored under the address of the property, so callers should pass lasting objects
    // such as table rows. A temporary could land at an address used before and receive the value
    // of another property.
    const auto [known, is_new] = summary.common.try_emplace(&property);
    if (is_new) {
        const bool all = among == Among::Selected;
        known->second = compare(doc, summary, all ? "" : app.properties->type, property, styles);
    }
    return known->second;
}

const SelectionSummary::Annotative& annotative(App& app) {
    const SelectionSummary& summary = selected(app);
    if (!summary.annotative)
        summary.annotative = count_annotative(app.space().doc, summary.objects);
    return *summary.annotative;
}

std::function<void(Entity&)> as_on_paper(const App& app, std::function<void(Entity&)> write) {
    return [write = std::move(write), unit = app.space().doc.unit_factor()](Entity& entity) {
        tess::change_on_paper(entity, unit, write);
    };
}

// Locked objects are sorted out first, then those that refuse, and what is left is edited at once.
// The result counts the objects that accept the change, even if they already had the value.
std::size_t change(App& app, const Picks& objects, const PropertyChange& change,
                   std::optional<EditRun> run) {
    PropertyViews& views = *app.properties;
    const Document& doc = app.space().doc;
    Picks takers = doc.unlocked_only(objects);
    const std::size_t locked = objects.size() - takers.size();
    // A call without a run, or with another one, starts a new record. While a series goes on, the
    // message about locked objects isn't repeated, or it would appear at each movement of a
    // slider.
    const bool goes_on = run && views.run.run == run;
    if (!goes_on) views.run = {.run = run};
    if (locked && !goes_on) app.say(Failure{annotate::left_locked_message(locked)});
    views.message.clear();
    if (change.refuse) {
        std::erase_if(takers, [&](EntityIndex index) {
            const std::string_view refusal = change.refuse(*doc.entity(index));
            // Later refusals overwrite earlier ones, so the user gets one reason even if many
            // objects refuse.
            if (!refusal.empty()) views.message = refusal;
            return !refusal.empty();
        });
    }
    if (takers.empty()) return 0;
    const bool is_single = run && takers.size() == 1;
    const auto write = is_single ? from_start(app, change, takers[0]) : change.write;
    // Nothing is edited here, so `left` still matches the object and a running series can go on.
    if (!changes_any(doc, takers, write)) return takers.size();
    app.edit(
        std::string(step),
        [&](EditContext& edit) {
            change.only_looks ? edit.change_looks(takers, write)
                              : edit.change_entities(takers, write);
        },
        run);
    // Read back after the edit, since the next change of the series compares this state with the
    // object.
    if (const Entity* left = is_single ? doc.entity(takers[0]) : nullptr)
        views.run.single->left = *left;
    return takers.size();
}

EditRun run_of_presses(App& app, std::string_view kind) {
    selected(app);  // updates `views.shown` if the selection has changed
    PropertyViews& views = *app.properties;
    if (views.presses.shown != views.shown || views.presses.kind != kind)
        views.presses = {views.shown, std::string(kind), EditRun()};
    return views.presses.run;
}

namespace {

/// Gives the selected objects a value: `annotative` to annotative objects, and `value` to all
/// others. The two differ for lengths such as text heights, since annotative objects store them in
/// millimetres of paper.
std::size_t set_each(App& app, const Property& property, const PropertyValue& value,
                     const PropertyValue& annotative, std::optional<EditRun> run, Among among) {
    // Without objects, the value becomes the default for new ones, and the result is 0 because no
    // object took it.
    const Picks& objects = selected(app, among).objects;
    if (objects.empty()) {
        set_default(app, property, value);
        return 0;
    }
    const StyleContext& styles = styles_of(app);
    const auto wanted_of = [&](const Entity& entity) -> const PropertyValue& {
        return entity.anno_scales() ? annotative : value;
    };
    const auto write_anew = as_on_paper(
        app, [&](Entity& entity) { property.write(entity, wanted_of(entity), styles); });
    const auto write = [&](Entity& entity) {
        // Objects that already have this length are skipped. Writing the length again could move an
        // end by a rounding error.
        const auto own = property.read(entity, styles);
        const bool is_number = own && std::holds_alternative<double>(*own);
        if (!is_number || !same_value(*own, wanted_of(entity))) write_anew(entity);
    };
    PropertyChange wanted{.write = write, .only_looks = property.only_looks};
    if (property.refuse) {
        wanted.refuse = [&](const Entity& entity) {
            return property.refuse(entity, std::get<double>(value));
        };
    }
    return change(app, objects, wanted, run);
}

/// Whether the first selected object is annotative. The palettes show the lengths of this object,
/// such as its text height. These are sizes on paper if the object is annotative, and sizes in the
/// drawing otherwise. A length that the user types in a palette is read in the same way.
bool shows_annotative(App& app, Among among) {
    const Picks& objects = selected(app, among).objects;
    return !objects.empty() && app.space().doc.entity(objects.front())->anno_scales();
}

}  // namespace

std::size_t set(App& app, const Property& property, const PropertyValue& value,
                std::optional<EditRun> run, Among among) {
    if (property.take_over) {
        // `take_over` may edit the drawing itself. Both edits need the same run to be one step of
        // UNDO, so one is made if the caller gave none.
        const EditRun joined = run.value_or(EditRun());
        PropertyValue own = value;
        app.edit(
            std::string(step), [&](EditContext& edit) { own = property.take_over(edit, value); },
            joined);
        return set_each(app, property, own, own, joined, among);
    }
    const double* length = property.is_chosen ? std::get_if<double>(&value) : nullptr;
    if (!length) return set_each(app, property, value, value, run, among);
    const double on_paper = paper_length_factor(app.space().doc);
    // The first object decides how the number is meant. With a factor of 10 and an annotative
    // first object, 25 gives annotative objects 25 and the others 2.5. If the first object is
    // plain, 2.5 leads to the same two values.
    return shows_annotative(app, among)
               ? set_each(app, property, *length / on_paper, value, run, among)
               : set_each(app, property, value, *length * on_paper, run, among);
}

ChosenLengths lengths_of_selected(App& app, Among among) {
    return chosen_lengths(app.space().doc, shows_annotative(app, among));
}

std::optional<double> read(App& app, std::string_view label, Property::Kind kind,
                           std::string_view typed) {
    const auto value = parse(kind, typed, display_units(app.space().doc));
    if (!value) {
        constexpr std::size_t most_bytes = 40;
        std::string shown(start_of(trim(typed), most_bytes));
        // The dots appear if the text was cut. Both sizes are those of the trimmed text, so spaces
        // around it don't count.
        if (shown.size() < trim(typed).size()) shown += "…";
        app.properties->message = message("{}: \"{}\" is not a value", label, shown);
    }
    return value;
}

// The first part grows with the number, and the second one covers values near zero. For 1000, the
// two together allow a difference of about 1.9e-12.
bool is_same_number(double a, double b) { return std::abs(a - b) <= std::abs(a) * 0x1p-50 + 1e-12; }

bool enter(App& app, const Property& property, std::string_view typed, EditRun run, Refusal refusal,
           Among among) {
    const auto value = read(app, property.label, property.kind, typed);
    if (!value) return false;
    // The typed text is read twice, as a size in the drawing and as a size on paper, because the
    // selection may contain both sorts of objects.
    const double on_paper = property.is_chosen
                                ? chosen_lengths(app.space().doc, true).read(typed).value_or(*value)
                                : *value;
    const CommonValue shown = common(app, property, among);
    const double shown_as = shows_annotative(app, among) ? on_paper : *value;
    // Confirming the number that is already shown leaves the objects alone, so it adds no rounding
    // error and no step of UNDO.
    if (shown.same() && is_same_number(std::get<double>(shown.value), shown_as)) {
        app.properties->message.clear();
        return true;
    }
    const std::size_t changed = set_each(app, property, *value, on_paper, run, among);
    std::string& said = app.properties->message;
    if (refusal == Refusal::Explained && !said.empty()) {
        said = message("{} {}. {}", property.label, said,
                       changed ? "Applied where it fits." : "Nothing changed.");
    }
    return changed > 0 || said.empty();
}

void make_annotative(App& app, const Picks& objects, bool annotative) {
    // The candidates are picked before the edit begins, and the messages are shown after it, when
    // `outcome` is filled.
    const Picks changing = annotate::candidates(app.space().doc, objects, annotative);
    annotate::Outcome outcome;
    app.edit(std::string(step), [&](EditContext& edit) {
        outcome = annotate::make_annotative(edit, changing, annotative);
    });
    for (const Result<std::string>& line : outcome.messages) {
        line ? app.say(*line) : app.say(line.failure());
    }
}

}  // namespace quv::properties
