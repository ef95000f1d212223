#include "app/app.h"
#include "app/interface/palettes.h"
#include "app/properties/properties.h"
#include "ui/palettes/property_rows.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/layout.h"

// The tab that shows while only dimensions are selected.
namespace quv::ui {
namespace {

void style(Frame& frame) {
    const Column column({.dense = true});
    property_row(frame.app, *properties::find(properties::contents(), "style"));
}

void text_fields(Frame& frame) {
    App& app = frame.app;
    const Column column({.dense = true});
    const Form form({.gap = 2});
    property_row(app, *properties::find(properties::contents(), "override"));
    property_row(app, properties::dim_height_from_style);
    const CommonValue from_style = properties::common(app, properties::dim_height_from_style);
    if (!from_style.same() || !std::get<bool>(from_style.value))
        property_row(app, *properties::find(properties::geometry(), "dth"));
}

constexpr PanelControls style_controls{160, style}, text_controls{270, text_fields};

}  // namespace

RibbonTab dimension_tab() {
    return {.name = "Dimension",
            .panels = {{.title = "Style",
                        .icon = "dimstyle",
                        .full = tools_of({.large = "DIMSTYLE"}),
                        .controls = &style_controls},
                       {.title = "Text", .icon = "mtext", .controls = &text_controls},
                       {.title = "Dimensions",
                        .icon = "dimcontinue",
                        .full = tools_of({.lines = "DIMCONTINUE DIMBASELINE DIMSCALE"})},
                       close_editor_panel()}};
}

}  // namespace quv::ui
