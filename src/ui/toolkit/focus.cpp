#include "ui/toolkit/focus.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// A widget at which Tab stops, in the order in which they are laid out.
struct Stop {
    ImGuiID window, widget;
    KeyRole role;
};
std::vector<Stop> stops, last_stops;
std::unordered_map<ImGuiID, ImGuiID> focus;  // the widget that has it, by window
bool shown = false;                          // until the pointer is used again
WidgetKeys free_keys;
ImGuiID pressed = 0, reached = 0;
int steps_after_field = 0, steps_soon = 0;
ImGuiID window_of_field = 0, window_of_keys = 0;
bool escape_is_here = false;

/// The keys act in an open menu, else in the dialog in front.
ImGuiID find_window_of_keys() {
    const auto& menus = GImGui->OpenPopupStack;
    if (!menus.empty() && menus.back().Window) return menus.back().Window->ID;
    return top_modal_id();
}

/// Beside dialogs and menus Tab leads from field to field only: all other keys
/// belong to the command line.
std::vector<Stop> stops_in(ImGuiID window, bool only_fields) {
    std::vector<Stop> found;
    std::ranges::copy_if(last_stops, std::back_inserter(found), [&](const Stop& stop) {
        return stop.window == window && (!only_fields || stop.role == KeyRole::Field);
    });
    return found;
}

void move_focus(ImGuiID window, int steps, bool only_fields) {
    const std::vector<Stop> all = stops_in(window, only_fields);
    if (all.empty()) return;
    const int count = static_cast<int>(all.size());
    const auto current = std::ranges::find(all, focus[window], &Stop::widget);
    int at = static_cast<int>(current - all.begin()) + steps;
    // Enter presses the main button anyway, so the first step passes it.
    if (current == all.end()) at = steps < 0 ? -1 : all[0].role == KeyRole::Main ? 1 : 0;
    const Stop& next = all[static_cast<std::size_t>((at % count + count) % count)];
    focus[window] = reached = next.widget;
    shown = true;
}

}  // namespace

void let_escape_close(bool this_dialog) { escape_is_here = this_dialog; }

void go_on_after_field(int steps) { steps_after_field = steps; }
bool focus_is_moving() { return steps_after_field != 0 || steps_soon != 0; }

void begin_keys(const WidgetKeys& keys) {
    last_stops = std::exchange(stops, {});
    // A dialog that opens again begins anew.
    std::erase_if(focus, [](const auto& entry) {
        return std::ranges::find(last_stops, entry.first, &Stop::window) == last_stops.end();
    });
    if (ImGui::IsMouseClicked(0) || ImGui::IsMouseClicked(1)) shown = false;
    free_keys = keys;
    pressed = reached = 0;
    const ImGuiID window = window_of_keys = find_window_of_keys();
    if (const int steps = std::exchange(steps_soon, std::exchange(steps_after_field, 0)))
        move_focus(window ? window : window_of_field, steps, !window);
    if (!window) return;
    if (keys.tab) move_focus(window, keys.tab, false);
    if (keys.down) move_focus(window, keys.down, false);
    const auto found = std::ranges::find(last_stops, focus[window], &Stop::widget);
    const bool can_press = shown && found != last_stops.end() && found->role != KeyRole::Field;
    if (can_press && (keys.enter || keys.space)) {
        pressed = found->widget;
        free_keys.enter = false;
    }
}

KeyTouch key_stop(ImGuiID widget, const ImRect& box, KeyRole role) {
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    const ImGuiID scope = window->RootWindow->ID;
    stops.push_back({scope, widget, role});
    KeyTouch touch;
    touch.pressed = pressed == widget;
    touch.reached = reached == widget;
    if (touch.reached) ImGui::ScrollToRect(window, box);
    const auto found = focus.find(scope);
    touch.focused =
        shown && scope == window_of_keys && found != focus.end() && found->second == widget;
    const bool takes_enter = role == KeyRole::Main || role == KeyRole::Close;
    const bool takes_escape = role == KeyRole::Cancel || role == KeyRole::Close;
    if (takes_enter && in_top_modal() && std::exchange(free_keys.enter, false))
        touch.pressed = true;
    if (takes_escape && escape_is_here && std::exchange(free_keys.escape, false))
        touch.pressed = true;
    return touch;
}

void take_key_focus(ImGuiID widget, bool is_field) {
    const ImGuiID scope = ImGui::GetCurrentWindow()->RootWindow->ID;
    focus[scope] = widget;
    if (is_field) window_of_field = scope;
}

bool key_focus_is_shown() { return shown; }

}  // namespace quv::ui
