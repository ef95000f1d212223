/*
 * Draws two groups of ribbon fields. The layer group stacks the row for the current layer above
 * two rows of layer commands, and the other group shows one property row per icon. `Row` and
 * `Column` objects shape the layout for as long as they are in scope, so the braces matter.
 */
#include "app/interface/palettes.h"
#include "app/properties/properties.h"
#include "ui/palettes/property_rows.h"
#include "ui/ribbon/panels.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/layout.h"

// Fields in the ribbon panels Layers and Properties: the current layer, and the colour, linetype
// and lineweight of the selected objects.
namespace quv::ui {
namespace {

void layer_tools(Frame& frame, std::initializer_list<std::string_view> icons,
                 std::string_view last) {
    const Row row({.gap = 1});
    // Each name must be known to `tools::find`, since the result is used without a test.
    for (const std::string_view command : icons) tool(frame, *tools::find(command), ToolLook::Icon);
    tool(frame, *tools::find(last), ToolLook::Line);
}

void layer_fields(Frame& frame) {
    {
        const Column field({.dense = true});
        current_layer_row(frame.app);
    }
    gap(2);
    layer_tools(frame, {"LAYOFF", "LAYISO", "LAYFRZ", "LAYLCK"}, "LAYMCUR");
    layer_tools(frame, {"LAYON", "LAYUNISO", "LAYTHW", "LAYULK"}, "LAYMCH");
}

void looks(Frame& frame) {
    App& app = frame.app;
    constexpr std::string_view icons[]{"colorwheel", "ltype", "lweight"};
    // Icons and rows are paired by position: `icons[0]` goes with the second general property. A
    // change in the order of either list must be made in both.
    const auto rows = properties::general().subspan(1);  // all rows except the layer
    const Column column({.gap = 4, .dense = true});
    for (std::size_t i = 0; i < std::size(icons); ++i) {
        const Row row({.gap = 2});
        icon(icons[i]);
        tooltip(rows[i].label);
        property_row(app, rows[i], properties::common(app, rows[i], Among::Selected),
                     {.among = Among::Selected});
    }
}

}  // namespace

const PanelControls layer_controls{220, layer_fields};
const PanelControls property_controls{150, looks};

}  // namespace quv::ui
