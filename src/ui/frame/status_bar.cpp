#include <charconv>
#include <cmath>

#include "app/drawings/block_editor.h"
#include "app/interface/drafting_aids.h"
#include "app/interface/interface_options.h"
#include "app/pointer/pointer.h"
#include "base/numbers.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The bar below the canvas: the sheets' tabs and the status of the drawing.
namespace quv::ui {
namespace {

struct AidButton {
    std::string_view label;
    drafting::Aid aid;
    std::string_view tooltip;
};
constexpr AidButton aid_buttons[]{
    {"Grid", &DraftingAids::grid, "Show the grid (F7)"},
    {"Snap", &DraftingAids::snap, "Snap to the grid (F9)"},
    {"Ortho", &DraftingAids::ortho, "Draw along the axes (F8)"},
    {"Polar", &DraftingAids::polar, "Polar tracking (F10)"},
    {"Object snap", &DraftingAids::object_snap, "Snap to points of objects (F3)"},
    {"Tracking", &DraftingAids::tracking, "Object snap tracking (F11)"},
    {"Lineweights", &DraftingAids::lineweights, "Show lineweights"},
};

/// Of a view that was zoomed out beyond all measure, the digits would fill the window.
std::string coordinate(double value) {
    if (std::abs(value) < 1e15) return format_fixed_decimals(value, 2);
    char digits[32];
    const auto end = std::to_chars(std::begin(digits), std::end(digits), value,
                                   std::chars_format::scientific, 2);
    return {digits, end.ptr};
}

constexpr float height = 24;

bool item(std::string_view label, bool on, std::string_view tooltip) {
    return toggle_button(label, on,
                         {.style = ButtonLook::Flat,
                          .height = height,
                          .size = TextSize::Label,
                          .color = on ? theme::accent : theme::muted,
                          .tooltip = tooltip});
}

/// What is out of sight, and the way to bring it back.
void isolation(Frame& frame) {
    App& app = frame.app;
    if (app.interface->options.contains("isolate")) return;
    Space& space = app.space();
    const std::size_t hidden = space.usage.hidden_objects(space.doc);
    const std::string tooltip =
        hidden > 0 ? message("{} hidden objects: click to show them", fmt_thousands(hidden))
                   : "Isolate objects";
    const auto pressed = [](std::string_view icon, std::string_view label, bool on,
                            std::string_view tooltip) {
        return icon_toggle(icon, label, on,
                           {.height = height,
                            .fill = on ? std::optional(theme::accent_fill) : std::nullopt,
                            .tooltip = tooltip});
    };
    if (pressed("sb_isolate", "Isolate", hidden > 0, tooltip))
        frame.ui.chosen_command = hidden > 0 ? "UNISOLATEOBJECTS" : "ISOLATEOBJECTS";
    if (space.doc.settings.has("layiso") &&
        pressed("layiso", "Isolated layers", true,
                "Layers isolated: click to bring them back (LAYUNISO)"))
        frame.ui.chosen_command = "LAYUNISO";
}

void block_editor_buttons(App& app) {
    if (!app.drawing().block) return;
    gap(12);
    text(message("Block Editor: {}", app.drawing().block->name),
         {.size = TextSize::Label, .color = theme::editor_text});
    gap(6);
    if (button("Close Block Editor", {.height = height,
                                      .size = TextSize::Label,
                                      .color = theme::rgb(0, 0, 0),
                                      .fill = theme::editor_fill,
                                      .tooltip = "Save the block and go back to the drawing"})) {
        block_editor::close(app, {.save = true});
    } else if (button("Discard", {.height = height, .size = TextSize::Label})) {
        block_editor::close(app, {.save = false});
    }
}

}  // namespace

void bottom_bar(Frame& frame) {
    const Panel panel("status", frame.take_bottom(32), {theme::strip, {6, 2}});
    const Row row({.gap = 2});
    layouts_menu(frame);
    gap(6);
    if (!tabs_stand_above(frame.app)) layout_tab_strip(frame);
    block_editor_buttons(frame.app);
    spring();
    if (const auto at = pointer::in_drawing(frame.app)) {
        {
            const Row whole;  // the tabs give way, not the numbers
            text(message("{}, {}", coordinate(at->x), coordinate(at->y)),
                 {.size = TextSize::Label, .color = theme::muted});
        }
        gap(8);
    }
    space_button(frame);
    for (const AidButton& aid : aid_buttons) {
        const bool on = drafting::is_on(frame.app, aid.aid);
        if (item(aid.label, on, aid.tooltip)) drafting::toggle(frame.app, aid.aid);
    }
    isolation(frame);
}

}  // namespace quv::ui
