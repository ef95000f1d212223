#include "app/app.h"
#include "app/properties/properties.h"
#include "base/text.h"
#include "model/styles/style_records.h"
#include "ui/palettes/property_rows.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

// The ribbon tab that shows while only dimensions are selected. A value that the user enters
// applies to all of them.
namespace quv::ui {
namespace {

const StyleContext& styles_of(App& app) {
    return app.space().scene.styles(app.space().doc, app.toggles);
}
const Entity& first_dimension(const App& app) {
    return *app.space().doc.entity(app.space().selection.indices().front());
}

// --- style and text ----------------------------------------------------------------------

constexpr float style_width = 160;

/// Shows the choice of the dimension style, and a button for the dialog with all styles.
void style(Frame& frame) {
    App& app = frame.app;
    const Property& style = *properties::find(properties::contents(), "style");
    const CommonValue common = properties::common(app, style, Among::Selected);
    const std::string shown =
        common.same() ? style.choices.name(common.value, app.space().doc) : std::string(varies);
    const std::vector<std::string> names = styles::names(app.space().doc.settings, dim_style_kind);
    const Column column({.dense = true});
    if (const auto picked = choice("Style", shown, names, {.width = style_width}))
        properties::set(app, style, names[*picked], {}, Among::Selected);
    if (line_button("dimstyle", "Dimension styles", tools::find("DIMSTYLE")->tooltip))
        frame.start("DIMSTYLE");
}

void override_field(App& app) {
    const Property& override = *properties::find(properties::contents(), "override");
    const CommonValue common = properties::common(app, override, Among::Selected);
    std::string text = common.same() ? std::get<std::string>(common.value) : std::string();
    if (field("Override", text,
              {.hint = common.same() ? "<> is the measurement" : varies,
               .returns_each_change = true,
               .for_several = !common.same()}))
        enter_text(app, override, text, Among::Selected);
}

const Property& height_property() { return *properties::find(properties::geometry(), "dth"); }

/// Makes the selected dimensions take their text height from their style, or gives each dimension a
/// text height of its own. At first, this is the height that the dimension already shows.
void take_height_from_style(App& app, bool from_style) {
    const Property& height = height_property();
    const StyleContext& styles = styles_of(app);
    const auto write = [&](Entity& entity) {
        if (!from_style && entity.dim()->text_h) return;
        const PropertyValue shown = *height.read(entity, styles);
        // The value 0 means that the dimension has the text height of its style.
        height.write(entity, from_style ? PropertyValue(0.0) : shown, styles);
    };
    properties::change(app, app.space().selection.indices(), {.write = write});
}

void text_height(App& app) {
    const Row row({.label = "Text height"});
    const Entity& first = first_dimension(app);
    bool from_style = !first.dim()->text_h;
    if (toggle("From style", from_style)) return take_height_from_style(app, from_style);
    if (from_style) return;
    double height = std::get<double>(*height_property().read(first, styles_of(app)));
    // The field refuses 0, which would mean the text height of the style. The box "From style"
    // beside the field is there for that.
    const ChosenLengths lengths = properties::lengths_of_selected(app, Among::Selected);
    const NumberLook look{.least = 1e-6,
                          .most = 1e6,
                          .above_zero = true,
                          .drag = 0.05,
                          .decimals = 3,
                          .length = &lengths,
                          .for_several = true};
    if (number("Text height", height, look))
        properties::set(app, height_property(), height, run_of_changes(), Among::Selected);
}

void text_fields(Frame& frame) {
    const Column column({.dense = true});
    const Form form({.gap = 2});
    override_field(frame.app);
    text_height(frame.app);
}

// --- more dimensions ---------------------------------------------------------------------

/// Starts DIMCONTINUE or DIMBASELINE from the selected dimension. (A typed command would start from
/// the dimension that was drawn last.) If no single linear dimension is selected, the command asks
/// for one.
void go_on(Frame& frame, std::string_view command) {
    const Space& space = frame.app.space();
    const Picks& selected = space.selection.indices();
    std::optional<PickedObject> base;
    if (selected.size() == 1 && first_dimension(frame.app).dim()->is_linear())
        base = PickedObject{selected.front(), space.view.center};
    frame.after_layout([](App& app) { app.space().selection.clear(); });
    frame.start(command);
    frame.after_layout([base](App& app) {
        if (app.active && !app.active->command.prompt().options.empty()) app.feed(Option{"Select"});
        if (app.active && base) app.feed(*base);
    });
}

void chains(Frame& frame) {
    const Column column({.gap = 1});
    for (const std::string_view command : {"DIMCONTINUE", "DIMBASELINE"}) {
        const Tool& shown = *tools::find(command);
        if (line_button(shown.icon, shown.label, shown.tooltip)) go_on(frame, command);
    }
    if (line_button("dimscale", "Overall scale", tools::find("DIMSCALE")->tooltip))
        frame.start("DIMSCALE");
}

constexpr PanelControls style_controls{style_width, style}, text_controls{270, text_fields},
    chain_controls{130, chains};

}  // namespace

RibbonTab dimension_tab() {
    return {.name = "Dimension",
            .panels = {{.title = "Style", .icon = "dimstyle", .controls = &style_controls},
                       {.title = "Text", .icon = "mtext", .controls = &text_controls},
                       {.title = "Dimensions", .icon = "dimcontinue", .controls = &chain_controls},
                       close_editor_panel()}};
}

}  // namespace quv::ui
