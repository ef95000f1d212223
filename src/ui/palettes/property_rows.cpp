/*
 * Turns properties of the selected objects into rows, and hands what the user enters back to
 * `properties`. `property_row` starts from the value that the objects have in common: a missing
 * value gives no row, a property that can't be written gives plain text, and the rest go by their
 * kind to a function with a fitting widget. `among` is passed along from reading to writing, so
 * both concern the same objects. The functions further down build groups of rows, the row of the
 * current layer, and number fields without a property.
 */
#include "ui/palettes/property_rows.h"

#include <limits>

#include "app/app.h"
#include "app/layers/layer_edits.h"
#include "app/layers/layer_manager.h"
#include "app/properties/typed_values.h"
#include "base/text.h"
#include "model/percent_codes.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

std::string text_of(App& app, const Property& property, const PropertyValue& value, Among among) {
    if (const auto* text = std::get_if<std::string>(&value)) return *text;
    if (property.is_chosen) {
        // Chosen lengths may not be numbers to the user. They then have texts of their own, which
        // are shown in place of a formatted length.
        const ChosenLengths lengths = properties::lengths_of_selected(app, among);
        if (!lengths.are_numbers()) return lengths.text(std::get<double>(value));
    }
    // Anything that isn't a text has to be a number here, since `std::get` throws for a flag or a
    // color. This also holds for properties that are only shown, which `property_row` sends
    // through this function.
    return properties::format(property.kind, std::get<double>(value),
                              display_units(app.space().doc));
}

/// Returns the value of a property as text. Returns an empty text if the objects have different
/// values.
std::string common_text(App& app, const Property& property, const CommonValue& common,
                        Among among) {
    // An empty text can also be the common value, so callers ask `same()` to tell the two cases
    // apart.
    return common.same() ? text_of(app, property, common.value, among) : std::string();
}

void typed_row(App& app, const Property& property, const CommonValue& common,
               const PropertyLook& look) {
    std::string text = common_text(app, property, common, look.among);
    if (!field(property.label, text,
               {.hint = common.same() ? "" : varies, .selects_all = true, .for_number = true}))
        return;
    // If the text is refused, the field stays in use, so the user can correct the text instead of
    // typing it again.
    if (!properties::enter(app, property, text, run_of_changes(), look.refusal, look.among))
        go_on_typing();
}

void dragged_row(App& app, const Property& property, const CommonValue& common, Among among) {
    // Different values are passed on as NaN, which equals no number, together with the hint
    // `varies`. The row then doesn't present the value of one object as that of all.
    double value =
        common.same() ? std::get<double>(common.value) : std::numeric_limits<double>::quiet_NaN();
    NumberLook look{.least = property.least, .most = property.most, .hint = varies};
    // Declared outside the condition because `look` keeps a pointer to it, which has to be good
    // until `number` has run.
    const ChosenLengths lengths = properties::lengths_of_selected(app, among);
    if (property.is_chosen) look.length = &lengths;
    if (property.kind == Property::Kind::Count) {
        // A count moves slowly: at 0.1 for a step, ten steps of dragging add up to one.
        look.drag = 0.1;
        look.decimals = 0;
    } else if (property.kind == Property::Kind::Percent) {
        look.scale = true;
        look.unit = "%";
    } else {
        look.above_zero = property.least > 0;
        // The step is the length that a pixel covers in the view, so dragging is finer the closer
        // the user has zoomed in. If a pixel covers 0.5 units, the step is 0.5. The lower limit
        // keeps it above zero at extreme zoom.
        look.drag = std::max(app.space().view.pixels(1), 1e-6);
    }
    if (number(property.label, value, look))
        properties::set(app, property, value, run_of_changes(), among);
}

/// Shows a field for a text. Each typed character changes the objects at once.
void text_row(App& app, const Property& property, const CommonValue& common, Among among) {
    std::string text = common_text(app, property, common, among);
    const int lines = property.kind == Property::Kind::Lines ? 3 : 1;
    if (field(property.label, text,
              {.hint = common.same() ? property.hint : varies,
               .returns_each_change = true,
               .for_several = !common.same(),
               .lines = lines,
               .tooltip = property.tooltip}))
        enter_text(app, property, text, among);
}

void flag_row(App& app, const Property& property, const CommonValue& common, Among among) {
    bool on = std::get<bool>(common.value);
    // A click is complete in itself, so it passes `{}` where the fields pass `run_of_changes()`.
    if (toggle(property.label, on)) properties::set(app, property, on, {}, among);
}

void choice_row(App& app, const Property& property, const CommonValue& common, Among among) {
    const Document& doc = app.space().doc;
    const Property::Choices& choices = property.choices;
    const std::string chosen =
        common.same() ? choices.name(common.value, doc) : std::string(varies);
    std::optional<PropertyValue> picked;
    const float most_height = property.key == "pattern" ? 320 : 0;
    if (const DropDown list(property.label, chosen, {.most_height = most_height}); list) {
        for (const PropertyValue& value : choices.all(doc)) {
            const std::string explained = choices.explain ? choices.explain(value) : "";
            // If the objects differ, no row is checked, because a check mark would present one
            // value as common to them.
            if (menu_row(choices.name(value, doc),
                         {.checked = common.same() && value == common.value, .tooltip = explained}))
                picked = value;
        }
    }
    // Applied after the list has ended, because the loop reads the same document that `set`
    // changes.
    if (picked) properties::set(app, property, *picked, {}, among);
}

void options_row(App& app, const Property& property, const CommonValue& common, Among among) {
    const Document& doc = app.space().doc;
    std::optional<PropertyValue> picked;
    {
        const Row row({.label = property.label});
        for (const PropertyValue& value : property.choices.all(doc)) {
            if (option(property.choices.name(value, doc), value == common.value)) picked = value;
        }
    }
    // Waits for the end of the row for the same reason as in `choice_row`.
    if (picked) properties::set(app, property, *picked, {}, among);
}

void color_row(App& app, const Property& property, const CommonValue& common, Among among) {
    // An empty color is an answer of its own, "no color", for which the property's hint gives the
    // name. It therefore can't stand for different colors, and `varies` reports those separately.
    auto color = std::get<std::optional<Color>>(common.value);
    if (color_choice(property.label, color, {.varies = !common.same(), .no_color = property.hint}))
        properties::set(app, property, color, {}, among);
}

}  // namespace

// Looks up the common value. A caller that already has it can pass it to the overload below.
void property_row(App& app, const Property& property, const PropertyLook& look) {
    property_row(app, property, properties::common(app, property, look.among), look);
}

void property_row(App& app, const Property& property, const CommonValue& common,
                  const PropertyLook& look) {
    // Because of this, callers can pass whole tables without asking first which properties the
    // objects have.
    if (common.state == CommonValue::Missing) return;
    // Tested before the kind, so a property without `write` doesn't reach a widget that would try
    // to change it.
    if (!property.write) {
        const std::string text =
            common.same() ? text_of(app, property, common.value, look.among) : std::string(varies);
        return read_only_value(property.label, text, property.tooltip);
    }
    // Also tested before the kind, which could otherwise lead a typed number to the dragged row.
    if (property.is_typed_number()) return typed_row(app, property, common, look);
    switch (property.kind) {
        case Property::Kind::Flag:
            return flag_row(app, property, common, look.among);
        case Property::Kind::Text:
        case Property::Kind::Lines:
            return text_row(app, property, common, look.among);
        case Property::Kind::Choice:
            return choice_row(app, property, common, look.among);
        case Property::Kind::Options:
            return options_row(app, property, common, look.among);
        case Property::Kind::Color:
            return color_row(app, property, common, look.among);
        default:
            // The kinds that are left have to hold a `double`, because `dragged_row` reads one.
            return dragged_row(app, property, common, look.among);
    }
}

void property_rows(App& app, std::span<const Property> table) {
    for (const Property& property : table) property_row(app, property);
}

void enter_text(App& app, const Property& property, std::string_view typed, Among among) {
    // `has_lines` decides whether the text may have several lines. The kind `Lines` only gives the
    // field in `text_row` its height of three lines.
    const auto lines = property.has_lines ? text::Lines::Several : text::Lines::One;
    properties::set(app, property, text::interpret_typed(typed, lines, text_before_typing()),
                    run_of_changes(), among);
}

void general_rows(App& app) {
    const bool for_new_objects = properties::selected(app).objects.empty();
    if (for_new_objects) current_layer_row(app);
    // The row of the current layer replaces the first entry, so that entry has to be the layer. A
    // change in the order of `general` would drop a different property for new objects.
    property_rows(app, properties::general().subspan(for_new_objects ? 1 : 0));
}

void geometry_rows(App& app, std::size_t most) {
    const Picks& objects = properties::selected(app).objects;
    if (objects.empty()) return;
    const Document& doc = app.space().doc;
    // The first object alone decides which rows there are, so the objects should be of one type.
    // `properties_palette` checks this before it gets here.
    auto rows = properties::of(properties::geometry(), *doc.entity(objects.front()),
                               app.space().scene.styles(doc, app.toggles));
    // A limit of 0 means no limit. With `most` = 4, a list of 6 rows keeps its first 4.
    if (most > 0 && rows.size() > most) rows.resize(most);
    for (const Property* property : rows)
        property_row(app, *property, {.refusal = Refusal::Explained});
}

void annotative_rows(App& app) {
    const SelectionSummary::Annotative found = properties::annotative(app);
    const std::size_t all = properties::selected(app).objects.size();
    // Of 5 objects, 0 annotative ones give "No", 5 give "Yes", and 2 give `varies` with "(2 of
    // 5)". The test for 0 comes first, so an empty selection reads "No", although 0 is then also
    // the count of all.
    const std::string chosen = found.count == 0 ? "No"
                               : found.count == all
                                   ? "Yes"
                                   : message("{} ({} of {})", varies, found.count, all);
    constexpr std::string_view answers[]{"Yes", "No"};
    const auto picked = choice("Annotative", chosen, answers);
    if (found.count > 0) read_only_value("Scales", found.scales);
    // `picked` is an index into `answers`, so "Yes" has to stay at position 0.
    if (picked) properties::make_annotative(app, properties::selected(app).objects, *picked == 0);
}

// --- the current layer ---------------------------------------------------------------

namespace {

// Collects the clicks while the row is laid out, so that the layers change only afterwards.
// `toggle` is set together with `turned`, so it can be used whenever `turned` has a value.
struct LayerPick {
    std::optional<std::size_t> layer, turned;
    const layers::Toggle* toggle = nullptr;
};

void layer_toggles(const Document& doc, std::size_t index, LayerPick& pick) {
    const Layer& layer = doc.layers[index];
    for (const auto kind : {layers::On, layers::Freeze, layers::Lock}) {
        const layers::Toggle& toggle = layers::toggles[kind];
        // The icon shows the state that the layer has now, not the one that a click would bring.
        const layers::Toggle::Look& look = toggle.is_set(layer) ? toggle.set : toggle.clear;
        if (icon_button(look.icon, toggle.shared_tooltip, {.width = 20, .faint = look.faint})) {
            pick.turned = index;
            pick.toggle = &toggle;
        }
    }
    swatch("", screen_color(layer.color), {.side = 13});
}

}  // namespace

void current_layer_row(App& app) {
    const Document& doc = app.space().doc;
    // Keeps the index within the list: with 3 layers and a stored index of 7, the row shows layer
    // 2. There has to be at least one layer, since `size() - 1` would wrap around to a huge number
    // at 0.
    const std::size_t current = std::min<std::size_t>(doc.current_layer, doc.layers.size() - 1);
    LayerPick pick;
    {
        const Row row({.label = "Layer", .gap = 2});
        layer_toggles(doc, current, pick);
        if (const DropDown list("Layer", doc.layers[current].name); list) {
            // Has a flag for each layer, at the same index as in `doc.layers`.
            const std::vector<bool>& offered = layer_manager::listed_elsewhere(app, menu_opens());
            for (std::size_t i = 0; i < doc.layers.size(); ++i) {
                if (!offered[i]) continue;
                // Each line has the same three toggles, and the index tells them apart.
                const Scope scope(i);
                const Row line({.gap = 2});
                layer_toggles(doc, i, pick);
                if (menu_row(doc.layers[i].name, {.checked = i == current})) pick.layer = i;
            }
        }
    }
    // From here on `doc` may change, so the layout has to be finished. The names, colors and
    // indices above were read from it directly.
    if (pick.layer) layers::log_refusal(app, layers::draw_on(app, *pick.layer));
    if (pick.turned)
        layers::log_refusal(app, layers::turn(app, *pick.turned, *pick.toggle, "Layer"));
}

std::optional<double> typed_number(App& app, std::string_view label, Property::Kind kind,
                                   double value) {
    std::string text = properties::format(kind, value, display_units(app.space().doc));
    if (!field(label, text, {.selects_all = true, .for_number = true})) return {};
    // A refused text gives no number, and the field stays in use so that the user can correct it.
    const auto typed = properties::read(app, label, kind, text);
    if (!typed) go_on_typing();
    // A number equal to the old value counts as no change, so confirming a field without editing
    // it leaves the objects alone.
    return typed && !properties::is_same_number(value, *typed) ? typed : std::nullopt;
}

}  // namespace quv::ui
