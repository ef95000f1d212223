#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The status bar below the canvas.
namespace quv::ui {
namespace {

struct AidButton {
    std::string_view label;
    bool DraftingAids::*aid;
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

}  // namespace

void layout_strip(Frame& frame) {
    const ScreenRect place = frame.take_bottom(32);
    const Panel panel("status", place, {theme::strip, {6, 4}});
    button("Model",
           {.style = ButtonLook::Flat, .height = 24, .size = TextSize::Label, .selected = true});
    if (const auto at = frame.app.pointer_in_drawing()) {
        ImGui::SameLine(0, 14);
        ImGui::SetCursorPosY(8);
        text(message("{}, {}", format_fixed_decimals(at->x, 2), format_fixed_decimals(at->y, 2)),
             {.size = TextSize::Label, .color = theme::muted});
    }
    float width = 0;
    for (const AidButton& row : aid_buttons)
        width += text_extent(row.label, TextSize::Label).x + 16;
    ImGui::SetCursorScreenPos({std::max(place.right - width - 8, place.left + 260), place.top + 4});
    for (const AidButton& row : aid_buttons) {
        bool& on = frame.app.aids.*row.aid;
        if (toggle_button(row.label, on,
                          {.style = ButtonLook::Flat,
                           .height = 24,
                           .size = TextSize::Label,
                           .color = on ? theme::accent : theme::muted,
                           .tooltip = row.tooltip})) {
            on = !on;
        }
        ImGui::SameLine(0, 2);
    }
}

}  // namespace quv::ui
