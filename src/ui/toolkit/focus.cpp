#include "ui/toolkit/focus.h"

#include <algorithm>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/letters.h"
#include "base/text.h"
#include "platform/clock.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/popups.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// A widget at which Tab stops, in the order in which they are laid out.
struct Stop {
    ImGuiID window, widget;
    KeyRole role;
    ImRect box;
    bool in_table;
    std::string name = {};  // of a row in a list of choices
};

/// The letters with which somebody seeks a row.
struct Sought {
    std::string letters;
    double at = 0;  // when the last one was typed
};

/// A window beside the drawing into which Tab leads.
struct KeyPanel {
    ImGuiID window;
    bool laid_out = true;  // since the last frame has begun
    bool by_keys = true;   // nobody has clicked since it was opened
    bool closes = false;   // by Escape, in this frame
};

struct Focus {
    std::vector<Stop> stops, last_stops;
    std::unordered_map<ImGuiID, ImGuiID> widgets;  // the one that has it, by window
    std::unordered_map<ImGuiID, ImGuiID> hosts;    // of windows that share their keys
    bool shown = false;                            // until the pointer is used again
    bool shown_in_menu = false;                    // the same while one is open
    bool follows_pointer = true;
    ImGuiID entered_menu = 0;  // its first row gets the focus, if it has one
    WidgetKeys free_keys;
    ImGuiID pressed = 0, reached = 0;
    bool presses_by_enter = false;
    int steps_after_field = 0, steps_soon = 0;
    int far_steps = 0;  // in a list, once all its rows are laid out
    bool leads_far = false;
    ImGuiID window_of_field = 0, window_of_keys = 0;
    std::vector<KeyPanel> panels;  // the one that was opened last at the end
    ImGuiID panel = 0;             // the one that has the keys
    ImGuiID list = 0;              // the menu that is one of choices
    Sought sought;
    bool escape_is_here = false;
};
PerToolkit<Focus> focus;

/// The window whose keys a widget hears. A menu beside another one has its own, though the
/// toolkit counts both as one.
ImGuiID window_around(const ImGuiWindow* window) {
    const auto is_part = [](const ImGuiWindow& each) {
        return (each.Flags & ImGuiWindowFlags_ChildWindow) &&
               !(each.Flags & ImGuiWindowFlags_Popup);
    };
    while (is_part(*window)) window = window->ParentWindow;
    const auto host = focus->hosts.find(window->ID);
    return host == focus->hosts.end() ? window->ID : host->second;
}

/// The keys act in an open menu, else in the dialog in front, else where Tab has led.
ImGuiID find_window_of_keys() {
    const auto& menus = GImGui->OpenPopupStack;
    if (!menus.empty() && menus.back().Window) return menus.back().Window->ID;
    const ImGuiID dialog = top_modal_id();
    return dialog ? dialog : focus->panel;
}

void forget_closed_panels() {
    std::erase_if(focus->panels,
                  [](KeyPanel& panel) { return !std::exchange(panel.laid_out, false); });
    if (std::ranges::find(focus->panels, focus->panel, &KeyPanel::window) == focus->panels.end())
        focus->panel = 0;
}

/// A click has come.
void give_keys_to_pointer() {
    focus->shown = false;
    focus->panel = 0;
    for (KeyPanel& panel : focus->panels) panel.by_keys = false;
}

/// Beside dialogs and menus Tab leads from field to field only: all other keys
/// belong to the command line.
std::vector<Stop> stops_in(ImGuiID window, bool only_fields) {
    std::vector<Stop> found;
    std::ranges::copy_if(focus->last_stops, std::back_inserter(found), [&](const Stop& stop) {
        return stop.window == window && (!only_fields || stop.role == KeyRole::Field);
    });
    return found;
}

void put_focus(ImGuiID window, ImGuiID widget) {
    focus->widgets[window] = focus->reached = widget;
    (menu_is_open() ? focus->shown_in_menu : focus->shown) = true;
}

bool is_entry(const Stop& stop) {
    return stop.role == KeyRole::Entry || stop.role == KeyRole::Chosen || stop.role == KeyRole::Way;
}

/// Tab stops once at a list in which one is chosen, as arrows lead through it: at the row that has
/// the focus, else at the chosen one, else at the first.
std::vector<Stop> without_other_rows(const std::vector<Stop>& all, ImGuiID focused) {
    std::vector<Stop> left;
    for (auto at = all.begin(); at != all.end();) {
        const auto end = std::find_if_not(at, all.end(), is_entry);
        if (at == end) {
            left.push_back(*at++);
            continue;
        }
        auto row = std::ranges::find(at, end, focused, &Stop::widget);
        if (row == end) row = std::ranges::find(at, end, KeyRole::Chosen, &Stop::role);
        left.push_back(row == end ? *at : *row);
        at = end;
    }
    return left;
}

void move_focus(ImGuiID window, int steps, bool only_fields) {
    const std::vector<Stop> all =
        without_other_rows(stops_in(window, only_fields), focus->widgets[window]);
    if (all.empty()) return;
    const int count = static_cast<int>(all.size());
    const auto current = std::ranges::find(all, focus->widgets[window], &Stop::widget);
    int at = static_cast<int>(current - all.begin()) + steps;
    // Enter presses the main button anyway, so the first step passes it.
    if (current == all.end()) at = steps < 0 ? -1 : all[0].role == KeyRole::Main ? 1 : 0;
    put_focus(window, all[static_cast<std::size_t>((at % count + count) % count)].widget);
}

bool is_row(const Stop& stop) { return stop.role == KeyRole::Row || stop.role == KeyRole::Opener; }

/// The next one above, below or at a side; null where there is none. What stands beside a
/// row, as the signs of a layer, is for the pointer and for Tab.
const Stop* next_towards(ImVec2 way, const Stop& from, const std::vector<Stop>& all) {
    const Stop* next = nullptr;
    float nearest = FLT_MAX;
    const ImVec2 middle = from.box.GetCenter();
    for (const Stop& stop : all) {
        const ImVec2 to = stop.box.GetCenter(), between(to.x - middle.x, to.y - middle.y);
        const bool is_in_column =
            stop.box.Min.x < from.box.Max.x && stop.box.Max.x > from.box.Min.x;
        const bool is_in_line = std::abs(between.y) < from.box.GetHeight();
        const bool leads_there =
            way.y != 0 ? is_in_column : is_in_line && is_row(stop) == is_row(from);
        const float distance = ImLengthSqr(between);
        if (!leads_there || ImDot(between, way) < 1 || distance >= nearest) continue;
        next = &stop;
        nearest = distance;
    }
    return next;
}

/// So many lines down, or up, as far as there are any.
const Stop& walk_down(const Stop& from, int steps, const std::vector<Stop>& all) {
    const ImVec2 way(0, steps > 0 ? 1 : -1);
    const Stop* at = &from;
    for (int left = std::abs(steps); left > 0; --left) {
        const Stop* next = next_towards(way, *at, all);
        if (!next) break;
        at = next;
    }
    return *at;
}

/// From line to line; a single step leads from the last one to the first.
void move_down(ImGuiID window, int steps) {
    const std::vector<Stop> all = stops_in(window, false);
    if (all.empty()) return;
    const auto current = std::ranges::find(all, focus->widgets[window], &Stop::widget);
    if (current == all.end()) {
        const auto first = std::ranges::find_if(all, is_row);
        return put_focus(window, (first == all.end() ? all.front() : *first).widget);
    }
    const Stop* at = &walk_down(*current, steps, all);
    if (at == &*current && std::abs(steps) == 1)
        at = &walk_down(*current, -steps * static_cast<int>(all.size()), all);
    put_focus(window, at->widget);
}

bool is_in_list(const Stop& stop) {
    return (stop.in_table && stop.role != KeyRole::Title) || is_row(stop) ||
           stop.role == KeyRole::MainRow || is_entry(stop);
}

/// Through the list of a dialog, also from a field beside it, in which one types on.
void move_in_list(ImGuiID window, int steps) {
    std::vector<Stop> rows = stops_in(window, false);
    const ImGuiID focused = focus->widgets[window];
    const auto current = std::ranges::find(rows, focused, &Stop::widget);
    if (current != rows.end() && current->role == KeyRole::List) {
        if (steps > 0) focus->pressed = focused;
        return;
    }
    std::erase_if(rows, std::not_fn(is_in_list));
    if (rows.empty()) return;
    auto from = std::ranges::find(rows, focused, &Stop::widget);
    if (from == rows.end()) {
        // A list of filters stands before the one that it filters.
        const auto last = std::find_if(rows.rbegin(), rows.rend(), [](const Stop& stop) {
            return stop.role == KeyRole::MainRow || stop.role == KeyRole::Chosen;
        });
        if (last != rows.rend()) from = std::prev(last.base());
    }
    if (from == rows.end()) {  // the first step leads to the first row
        from = rows.begin();
        steps -= steps > 0;
    }
    put_focus(window, walk_down(*from, steps, rows).widget);
}

/// Tables lay out only the rows that can be seen, so steps that lead further wait for a frame.
void lead_through_list(ImGuiID window, int steps) {
    const int far_steps = std::exchange(focus->far_steps, 0);
    if (far_steps != 0) move_in_list(window, far_steps);
    if (std::abs(steps) == 1) {
        move_in_list(window, steps);
    } else {
        focus->far_steps = steps;
    }
    focus->leads_far = far_steps != 0 || focus->far_steps != 0;
}

/// The first one after the present row that begins so; null where none does. A word of several
/// letters may also mean the present row, or the one that is called exactly so.
const Stop* row_that_begins(std::string_view letters, const std::vector<Stop>& rows,
                            ImGuiID present, bool is_word) {
    const auto found = std::ranges::find(rows, present, &Stop::widget);
    const std::size_t start =
        found == rows.end() ? 0 : std::size_t(found - rows.begin()) + !is_word;
    const Stop* first = nullptr;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const Stop& row = rows[(start + i) % rows.size()];
        const std::string name = folded(row.name);
        if (is_word && name == letters) return &row;
        if (!first && name.starts_with(letters)) first = &row;
    }
    return first;
}

/// A letter goes on with the word that was typed without a pause, or else begins another one, so
/// the same letter again leads on to the next row.
void seek_row(ImGuiID window, std::string_view letter) {
    Sought& sought = focus->sought;
    if (!letters_go_on()) sought.letters.clear();
    std::vector<Stop> rows = stops_in(window, false);
    std::erase_if(rows, [](const Stop& stop) { return stop.name.empty(); });
    const ImGuiID present = focus->widgets[window];
    const Stop* row = nullptr;
    if (!sought.letters.empty())
        row = row_that_begins(sought.letters + std::string(letter), rows, present, true);
    if (!row) {
        sought.letters.clear();
        row = row_that_begins(letter, rows, present, false);
    }
    if (!row) return;
    sought.letters += letter;
    sought.at = platform::seconds_now();
    put_focus(window, row->widget);
}

void seek_rows(ImGuiID window, std::string_view typed) {
    const std::string letters = folded(typed);
    for (std::size_t at = 0; at < letters.size();) {
        const std::size_t begin = at;
        next_character(letters, at);
        seek_row(window, std::string_view(letters).substr(begin, at - begin));
    }
}

/// Right opens the menu of a row, and Left closes it; else they go to the next column.
void move_right(ImGuiID window, int step) {
    const std::vector<Stop> all = stops_in(window, false);
    const auto current = std::ranges::find(all, focus->widgets[window], &Stop::widget);
    if (current == all.end() && step > 0) return move_down(window, 1);
    const bool has_focus = current != all.end();
    if (has_focus && step > 0 && current->role == KeyRole::Opener) {
        focus->pressed = current->widget;
    } else if (const Stop* next = has_focus
                                      ? next_towards({static_cast<float>(step), 0}, *current, all)
                                      : nullptr) {
        put_focus(window, next->widget);
    } else if (step < 0 &&
               GImGui->OpenPopupStack.back().Window->Flags & ImGuiWindowFlags_ChildMenu) {
        close_top_menu();
    }
}

}  // namespace

void let_escape_close(bool this_dialog) { focus->escape_is_here = this_dialog; }

void go_on_after_field(int steps) { focus->steps_after_field = steps; }
void offer_keys(bool opened) {
    const ImGuiID window = window_around(ImGui::GetCurrentWindow());
    if (opened) std::erase_if(focus->panels, [&](auto& panel) { return panel.window == window; });
    const auto known = std::ranges::find(focus->panels, window, &KeyPanel::window);
    if (known == focus->panels.end()) {
        focus->panels.push_back({window});
    } else {
        known->laid_out = true;
    }
}
void share_keys_of(std::uint32_t window) { focus->hosts[ImGui::GetCurrentWindow()->ID] = window; }
bool enter_panel() {
    if (focus->panels.empty()) return false;
    focus->panel = focus->panels.back().window;
    focus->widgets.erase(focus->panel);  // Tab begins anew
    return true;
}
void leave_panel() {
    focus->panel = 0;
    focus->shown = false;
}
bool keys_are_in_panel() { return focus->panel != 0; }

void mark_as_list() { focus->list = window_around(ImGui::GetCurrentWindow()); }
bool list_is_open() { return focus->list && find_window_of_keys() == focus->list; }
bool letters_go_on() {
    constexpr double pause = 1;
    return !focus->sought.letters.empty() && platform::seconds_now() - focus->sought.at < pause;
}
void name_stop(std::string_view name) {
    Stop& stop = focus->stops.back();
    if (stop.window == focus->list && is_row(stop)) stop.name = name;
}

void begin_keys(const WidgetKeys& keys) {
    focus->last_stops = std::exchange(focus->stops, {});
    // A dialog that opens again begins anew.
    std::erase_if(focus->widgets, [](const auto& entry) {
        return std::ranges::find(focus->last_stops, entry.first, &Stop::window) ==
               focus->last_stops.end();
    });
    const ImGuiIO& io = ImGui::GetIO();
    const bool clicks = io.MouseClicked[0] || io.MouseClicked[1];
    if (clicks) give_keys_to_pointer();
    forget_closed_panels();
    if (clicks || !menu_is_open()) focus->shown_in_menu = false;
    if (clicks || io.MouseDelta.x != 0 || io.MouseDelta.y != 0) focus->follows_pointer = true;
    if (keys.tab || keys.down || keys.right || !keys.letters.empty())
        focus->follows_pointer = false;
    if (!list_is_open()) focus->list = 0, focus->sought = {};
    focus->free_keys = keys;
    focus->pressed = focus->reached = 0;
    const ImGuiID window = focus->window_of_keys = find_window_of_keys();
    if (const int steps =
            std::exchange(focus->steps_soon, std::exchange(focus->steps_after_field, 0)))
        move_focus(window ? window : focus->window_of_field, steps, !window);
    for (KeyPanel& panel : focus->panels)
        panel.closes = keys.escape && (window ? window == panel.window : panel.by_keys);
    if (keys.escape && window == focus->panel) leave_panel();
    focus->leads_far = false;
    if (!window) {
        focus->far_steps = 0;
        return;
    }
    if (keys.tab) move_focus(window, keys.tab, false);
    if (menu_is_open()) {
        focus->far_steps = 0;  // they were for the list behind it
        if (keys.down) move_down(window, keys.down);
    } else {
        lead_through_list(window, keys.down);
    }
    if (keys.right) move_right(window, keys.right);
    if (!keys.letters.empty()) seek_rows(window, keys.letters);
    const auto found = std::ranges::find(focus->last_stops, focus->widgets[window], &Stop::widget);
    const bool can_press =
        key_focus_is_shown() && found != focus->last_stops.end() && found->role != KeyRole::Field;
    if (!can_press) return;
    const bool only_chooses = found->role == KeyRole::Entry || found->role == KeyRole::Chosen ||
                              found->role == KeyRole::Picked;
    if ((keys.enter && !only_chooses) || keys.space) {
        focus->pressed = found->widget;
        focus->presses_by_enter = keys.enter;
        focus->free_keys.enter = false;
    }
}

KeyTouch key_stop(ImGuiID widget, const ImRect& box, KeyRole role) {
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    const ImGuiID scope = window_around(window);
    focus->stops.push_back({scope, widget, role, box, in_table()});
    if (scope == focus->entered_menu) {
        focus->widgets[scope] = widget;
        focus->entered_menu = 0;
    }
    KeyTouch touch;
    touch.pressed = focus->pressed == widget;
    touch.by_enter = touch.pressed && focus->presses_by_enter;
    touch.reached = focus->reached == widget;
    if (touch.reached) ImGui::ScrollToRect(window, box);
    const auto found = focus->widgets.find(scope);
    touch.focused = key_focus_is_shown() && scope == focus->window_of_keys &&
                    found != focus->widgets.end() && found->second == widget;
    const bool takes_enter =
        role == KeyRole::Main || role == KeyRole::Close || role == KeyRole::MainRow;
    const bool takes_escape = role == KeyRole::Cancel || role == KeyRole::Close;
    if (takes_enter && in_top_modal() && std::exchange(focus->free_keys.enter, false))
        touch.pressed = true;
    const auto panel = std::ranges::find(focus->panels, scope, &KeyPanel::window);
    const bool escapes = panel == focus->panels.end() ? focus->escape_is_here : panel->closes;
    if (takes_escape && escapes && std::exchange(focus->free_keys.escape, false))
        touch.pressed = true;
    if (touch.pressed) focus->pressed = widget;
    return touch;
}

void take_key_focus(ImGuiID widget, bool is_field) {
    const ImGuiID scope = window_around(ImGui::GetCurrentWindow());
    focus->widgets[scope] = widget;
    if (is_field) focus->window_of_field = scope;
}

bool keys_lead_beside(ImGuiID field) {
    const auto found = focus->widgets.find(focus->window_of_field);
    return found != focus->widgets.end() && found->second != field;
}

bool keys_lead_far() { return focus->leads_far; }

bool is_reached_by_keys(ImGuiID widget) { return widget && focus->reached == widget; }

void forget_key_focus(ImGuiID window) { focus->widgets.erase(window); }

void give_keys_to_menu() { focus->shown_in_menu = true; }

void begin_menu_here() {
    if (!popup_appears()) return;
    const ImGuiID row = GImGui->LastItemData.ID;
    const ImRect& box = GImGui->LastItemData.Rect;
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    const ImGuiID scope = window_around(window);
    const auto known = focus->widgets.find(scope);
    if (known != focus->widgets.end() && known->second != row) return;
    focus->widgets[scope] = row;
    ImGui::SetScrollFromPosY(window, box.GetCenter().y - window->Pos.y, 0.5f);
}

void enter_menu() { focus->entered_menu = window_around(ImGui::GetCurrentWindow()); }

bool pointer_leads() { return focus->follows_pointer; }

bool key_focus_is_shown() { return menu_is_open() ? focus->shown_in_menu : focus->shown; }

}  // namespace quv::ui
