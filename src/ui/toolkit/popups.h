#pragma once

#include "ui/toolkit/inside.h"

// The windows of menus: where they stand, and what closes them. `menus.h` fills them.
namespace quv::ui {

ImGuiID popup_id(std::string_view id);
const ImGuiPopupData* find_popup(ImGuiID popup);

/// The next window stands beside a widget, and all of it lies within the program's.
void place_popup_beside(const ImGuiPopupData& popup, const ImRect& widget, float least_width,
                        float most_height);
/// … at the right of a row, or at its left.
void place_popup_beside_row(const ImGuiPopupData& popup, const ImRect& row);
/// … at the pointer.
void limit_popup(float least_width, float most_height);

/// The menu that is laid out has just opened.
bool popup_appears();

/// The button of a menu was clicked while that was open: letting it go doesn't open the menu
/// again.
bool was_closed_by_click(ImGuiID popup);

// --- for the frame -------------------------------------------------------------

/// A click beside a menu closes it, and does what it hits.
void let_click_close_popups();
/// What nobody lays out any more, because what it was for is gone.
void close_forgotten_popups();

}  // namespace quv::ui
