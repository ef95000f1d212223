/*
 * Lays out the title row, the drawing tabs and the status bar, which are built anew in each frame.
 * Each function takes its strip from the top or bottom of the frame, so the order of the calls
 * decides how they stack. Buttons for commands run nothing themselves: they leave a name in
 * chosen_command. Tabs and drafting aids act on the app directly.
 */
#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/frame.h"
#include "ui/widgets.h"
#include "ui/windows.h"

// The strips around the canvas: title row, drawing tabs, status bar.
namespace quv::ui {
namespace {

Panel::Look strip(float side, float top) { return {theme::strip, {side, top}}; }

// label and tooltip are for display; command is the text put into chosen_command on a click.
struct QuickButton {
    std::string_view label, command, tooltip;
};
constexpr QuickButton quick_access[]{
    {"New", "NEW", "New drawing · Ctrl+N"}, {"Open", "OPEN", "Open a drawing · Ctrl+O"},
    {"Save", "SAVE", "Save · Ctrl+S"},      {"Undo", "UNDO", "Undo · Ctrl+Z"},
    {"Redo", "REDO", "Redo · Ctrl+Y"},
};

// The pointer to member lets one loop in layout_strip read and flip whichever aid belongs to the
// button.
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

std::string tab_label(const Document& doc) { return doc.modified ? doc.name + "*" : doc.name; }

}  // namespace

void title_row(Frame& frame) {
    const ScreenRect place = frame.take_top(36);
    const Panel panel("title", place, strip(8, 5));
    for (const QuickButton& quick : quick_access) {
        if (button(quick.label,
                   {.style = ButtonLook::Flat, .color = theme::muted, .tooltip = quick.tooltip})) {
            frame.ui.chosen_command = quick.command;
        }
        ImGui::SameLine(0, 2);
    }
    // SameLine also follows the last button, so the cursor now stands at the end of the row; the
    // title must stay 16 clear of it.
    const float taken = ImGui::GetCursorScreenPos().x + 16;
    const Document& doc = frame.app.drawing().doc;
    const std::string title = message("{}   {}{}{}", "quvCAD 2027", doc.name,
                                      doc.path ? ".quvcad" : "", doc.modified ? "*" : "");
    const ImVec2 extent = text_extent(title);
    // The title is centred in the strip, unless its right end would come closer than 12 to the
    // edge.
    const float left = std::min(place.center().x - extent.x / 2, place.right - extent.x - 12);
    // In a narrow window the title is left out rather than drawn over the buttons.
    if (left < taken) return;
    ImGui::SetCursorScreenPos({left, place.center().y - extent.y / 2});
    text(title);
}

void drawing_tabs(Frame& frame) {
    const Panel panel("tabs", frame.take_top(27), strip(10, 2));
    // The choice is carried out after the loop, so that the current drawing does not change while
    // the tabs are still being drawn. Without a click it is the current one again.
    std::size_t chosen = frame.app.current;
    for (std::size_t i = 0; i < frame.app.drawings.size(); ++i) {
        if (button(tab_label(frame.app.drawings[i]->doc), {.style = ButtonLook::Flat,
                                                           .height = 23,
                                                           .size = TextSize::Label,
                                                           .selected = i == frame.app.current})) {
            chosen = i;
        }
        ImGui::SameLine(0, 2);
    }
    frame.app.switch_to_drawing(chosen);
    if (button("New drawing", {.style = ButtonLook::Flat,
                               .height = 23,
                               .color = theme::muted,
                               .shown = "+",
                               .tooltip = "New drawing · Ctrl+N"})) {
        frame.ui.chosen_command = "NEW";
    }
}

void layout_strip(Frame& frame) {
    const ScreenRect place = frame.take_bottom(32);
    const Panel panel("status", place, strip(6, 4));
    button("Model",
           {.style = ButtonLook::Flat, .height = 24, .size = TextSize::Label, .selected = true});
    // The coordinates appear only while the pointer has a place in the drawing.
    if (const auto at = frame.app.pointer_in_drawing()) {
        ImGui::SameLine(0, 14);
        ImGui::SetCursorPosY(8);
        text(message("{}, {}", format_fixed_decimals(at->x, 2), format_fixed_decimals(at->y, 2)),
             {.size = TextSize::Label, .color = theme::muted});
    }
    // The width of the row has to be known before its first button is placed, since it is aligned
    // to the right. Each button counts as its text plus 16.
    float width = 0;
    for (const AidButton& row : aid_buttons)
        width += text_extent(row.label, TextSize::Label).x + 16;
    // The row never starts left of 260, which leaves room for the coordinates. For a strip from 0
    // to 1000 and a width of 500 it starts at 492; for one that ends at 700 it would start at 192
    // and is held at 260.
    ImGui::SetCursorScreenPos({std::max(place.right - width - 8, place.left + 260), place.top + 4});
    for (const AidButton& row : aid_buttons) {
        // A reference into the app's aids, so the flip below takes effect at once; the button
        // shows its new colour in the next frame.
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
