/*
 * Lays out the panels that edit the selected texts and bundles them into one ribbon tab. The
 * functions keep no values of their own: whenever a panel is laid out, they look up a property of
 * the first text by its key, show its value in a widget, and write a change back to the selection.
 * Numbers and alignment go through `properties::set`, while the letter case buttons rewrite the
 * words through `properties::change`. The selection must hold at least one object whenever the
 * first two panels are laid out.
 */
#include "app/app.h"
#include "app/interface/palettes.h"
#include "app/pointer/pointer.h"
#include "app/properties/properties.h"
#include "base/letters.h"
#include "base/text.h"
#include "commands/annotate/letter_case.h"
#include "model/editable_text.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"

// The ribbon tab that shows while only texts are selected. Its fields show the first text. A value
// that the user enters applies to all of them.
namespace quv::ui {
namespace {

constexpr auto selected = properties::Among::Selected;

// Needs a selection that isn't empty, because it takes the front index and dereferences the entity
// found there.
const Entity& first_text(App& app) {
    return *app.space().doc.entity(app.space().selection.indices().front());
}

// Searches the geometry table before the contents table, so a geometry property wins if both have
// the key. Null means that the text has no such property; `number_row` and `alignment` then lay
// out nothing.
const Property* property_of(const Entity& text, std::string_view key, App& app) {
    const StyleContext& styles = app.space().scene.styles(app.space().doc, app.toggles);
    for (const auto table : {properties::geometry(), properties::contents()}) {
        for (const Property* property : properties::of(table, text, styles)) {
            if (property->key == key) return property;
        }
    }
    return nullptr;
}

// Dereferences the result of `read` directly, so pass only a property that `property_of` found for
// the same text.
PropertyValue value_of(const Entity& text, const Property& property, App& app) {
    return *property.read(text, app.space().scene.styles(app.space().doc, app.toggles));
}

/// Shows a field for a numeric property of the selected texts, such as their height. The field
/// shows the value of the first text. `unit` is the value of the property that the field shows as
/// 1. For example, pi / 180 makes the field show degrees.
void number_row(App& app, std::string_view key, NumberLook look, double unit = 1) {
    const Entity& text = first_text(app);
    const Property* property = property_of(text, key, app);
    if (!property) return;
    // With pi / 180 as `unit`, a stored pi / 2 shows as 90, and an entered 45 is multiplied back
    // to pi / 4. The key must name a property that holds a double, since `std::get` throws for any
    // other type.
    double value = std::get<double>(value_of(text, *property, app)) / unit;
    look.for_several = true;
    // `look` gets only a pointer to these lengths, so they must stay alive until `number` has
    // returned.
    const ChosenLengths lengths = properties::lengths_of_selected(app, selected);
    if (property->is_chosen) look.length = &lengths;
    if (!number(property->label, value, look)) return;
    properties::set(app, *property, value * unit, run_of_changes(), selected);
    // Shows the reason if the value was refused. No message is needed if the open palette shows the
    // reason, or while the user is still typing or dragging.
    const std::string& refusal = app.properties->message;
    if (!refusal.empty() && !app.palettes->open && !field_is_open())
        app.say(Failure{message("{} {}.", property->label, refusal)});
}

void formatting(Frame& frame) {
    App& app = frame.app;
    const Property* height = property_of(first_text(app), "h", app);
    // Stays false if the first text has no height; the height row is then left out as well.
    const bool differ = height && !properties::common(app, *height, selected).same();
    const Column column({.dense = true});
    const Form form({.gap = 2});
    number_row(app, "h",
               {.least = 0,
                .most = 1e6,
                .drag = 0.05,
                .tooltip = differ ? "The selected text has different heights." : ""});
    // Only the angle passes a unit. The other rows show the stored number itself.
    number_row(app, "rot", {.drag = 0.5, .decimals = 2, .unit = "°"}, pi / 180);
    number_row(app, "mw", {.least = 0, .most = 1e6, .drag = 0.1, .decimals = 3});
}

void alignment(Frame& frame) {
    App& app = frame.app;
    const Entity& text = first_text(app);
    const Property* justify = property_of(text, "justify", app);
    if (!justify) return;
    // Read once before the loop, so all buttons of this pass are compared with the same value,
    // even if one of them changes the alignment.
    const PropertyValue now = value_of(text, *justify, app);
    const Column column({.gap = 2, .dense = true});
    for (const PropertyValue& value : justify->choices.all(app.space().doc)) {
        if (toggle_button(std::get<std::string>(value), value == now, {.fills = true}))
            properties::set(app, *justify, value, properties::run_of_presses(app, "alignment"),
                            selected);
    }
}

void letter_case(Frame& frame) {
    struct Case {
        std::string_view name;
        std::string (*convert)(std::string_view);
    };
    constexpr Case cases[]{
        {"UPPERCASE", upper_case}, {"lowercase", lower_case}, {"Title Case", commands::title_case}};
    App& app = frame.app;
    const Column column({.gap = 2, .dense = true});
    for (const Case& chosen : cases) {
        if (!button(chosen.name, {.fills = true})) continue;
        // Leaves an entity unchanged if it has no editable text. It refers to `chosen`, so it is
        // valid only during this pass of the loop.
        const auto write = [&](Entity& entity) {
            if (const auto text = geom::editable_text(entity.geom))
                geom::set_text(entity.geom, chosen.convert(*text));
        };
        properties::change(app, app.space().selection.indices(), {.write = write},
                           properties::run_of_presses(app, "letter case"));
    }
}

void text_tools(Frame& frame) {
    static constexpr Tool tools[]{{"FIND", "find", "Find and replace", "Finds and replaces text."},
                                  {.command = "STYLE",
                                   .icon = "textstyle",
                                   .label = "Text styles",
                                   .tooltip = "Creates, modifies or sets named text styles.",
                                   .shortcut = "ST"},
                                  {"TEXTTOFRONT", "texttofront", "Bring to front",
                                   "Brings text and dimensions in front of other objects."}};
    const Row row({.gap = 1});
    const Picks& texts = frame.app.space().selection.indices();
    // The count is tested first, so with several texts the button isn't laid out at all.
    if (texts.size() == 1 &&
        large_button("textedit", "Edit text", "Edit the words (or double-click the text)")) {
        // Runs after this function has returned, so it copies the index and looks the entity up
        // again instead of keeping a reference.
        frame.after_layout([index = texts.front()](App& app) {
            pointer::edit_object(app, index, app.space().doc.entity(index)->as<Text>()->p);
        });
    }
    const Column column({.gap = 1});
    for (const Tool& shown : tools) tool(frame, shown, ToolLook::Line);
}

// The tab stores the addresses of these objects, so they have to outlive it and can't be local to
// `text_editor_tab`.
constexpr PanelControls formatting_controls{170, formatting}, alignment_controls{80, alignment},
    case_controls{96, letter_case}, tool_controls{190, text_tools};

}  // namespace

RibbonTab text_editor_tab() {
    return {.name = "Text Editor",
            .panels = {
                {.title = "Formatting", .icon = "mtext", .controls = &formatting_controls},
                {.title = "Paragraph", .icon = "mtext", .controls = &alignment_controls},
                {.title = "Case", .icon = "tcase", .controls = &case_controls},
                {.title = "Tools", .icon = "textedit", .controls = &tool_controls},
                close_editor_panel(),
            }};
}

}  // namespace quv::ui
