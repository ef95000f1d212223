#pragma once

#include "ui/toolkit/inside.h"

// The windows of menus: where they stand, and what closes them. `menus.h` lays out what is in them.
namespace quv::ui {

ImGuiID popup_id(std::string_view id);
const ImGuiPopupData* find_popup(ImGuiID popup);

/// Places the next menu beside a widget, but within the window of the program.
void place_popup_beside(const ImGuiPopupData& popup, const ImRect& widget, float least_width,
                        float most_height);
/// Places the next menu to the right of a menu row, or to its left if the right side has no room.
void place_popup_beside_row(const ImGuiPopupData& popup, const ImRect& row);
/// Limits the size of the next menu, which Dear ImGui places at the pointer.
void limit_popup(float least_width, float most_height);

/// Whether the menu that is being laid out has just opened.
bool popup_appears();

/// Whether this menu was closed by pressing the mouse button that is still held. If the press hit
/// the button that opens the menu, the release must not open the menu again.
bool was_closed_by_click(ImGuiID popup);

// --- for the frame -------------------------------------------------------------

/// Lets a click beside the open menus close them. The click also has its usual effect on the widget
/// that it hits.
void let_click_close_popups();
/// Closes menus that are no longer laid out, because the widget that opened them has disappeared.
void close_forgotten_popups();

}  // namespace quv::ui
