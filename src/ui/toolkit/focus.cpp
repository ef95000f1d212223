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

// Moves the keyboard focus from widget to widget, although a widget is only a function call.
//
// The problem: Dear ImGui keeps no list of widgets. Each frame calls `button("OK")` anew, and this
// call both draws the button and returns whether the button was pressed. But Tab can only move the
// focus if it is known which widgets exist, and in which order. So each frame makes a list of its
// widgets, and the keys of the next frame use this list.
//
// 1. While a frame is laid out, each widget calls `key_stop`. This adds a `Stop` to `Focus::stops`:
//    a widget that the keyboard can reach.
// 2. The next frame begins with `begin_keys`. First, it finds the window that has the keyboard: the
//    open menu, else the front dialog, else the key panel that the user has entered. A key panel is
//    a window beside the drawing, such as the palette.
// 3. Then `begin_keys` handles the keys in this window. Tab moves the focus to the next stop. An
//    arrow key moves the focus to the next row of a menu or list. Enter or Space presses the
//    focused stop.
// 4. While the new frame is laid out, `key_stop` tells each widget whether it has the focus, and
//    whether a key presses it. If the focused widget doesn't use Enter, Enter presses the default
//    button of the dialog. Escape presses its "Cancel" button.
//
// Example: a dialog has the toggle "Grid" and the buttons "OK" and "Cancel". "Grid" has the focus.
// - Frame 1 lists the stops "Grid", "OK" and "Cancel".
// - The user presses Tab. In frame 2, `begin_keys` moves the focus from "Grid" to "OK".
// - The user presses Enter. In frame 3, `begin_keys` finds the focus on "OK", and `button("OK")`
//   returns true.
namespace quv::ui {
namespace {

/// A widget that the keyboard can reach. Stops are listed in the order in which the widgets are
/// laid out.
struct Stop {
    ImGuiID window, widget;
    KeyRole role;
    ImRect box;
    bool in_table;
    std::string name = {};  // name of a row in a list of choices, else empty
};

/// The letters that the user has typed to find a row of a list.
struct Sought {
    std::string letters;
    double at = 0;  // time of the last letter, in seconds
};

/// A window beside the drawing that Tab can enter, such as the palette.
struct KeyPanel {
    ImGuiID window;
    bool laid_out = true;  // the panel was laid out in this frame
    bool by_keys = true;   // the user has not clicked since the panel was opened
    bool closes = false;   // the user has pressed Escape, which closes the panel
};

struct Focus {
    std::vector<Stop> stops, last_stops;
    std::unordered_map<ImGuiID, ImGuiID> widgets;  // the focused widget of each window
    /// Some windows share the keyboard focus of another window. This map leads from the id of such
    /// a window to the id of the other window.
    std::unordered_map<ImGuiID, ImGuiID> hosts;
    bool shown = false;          // the focused widget has a visible outline
    bool shown_in_menu = false;  // the focused row of the open menu has a visible outline
    bool follows_pointer = true;
    ImGuiID entered_menu = 0;  // a submenu that a key has opened: its first row gets the focus
    /// Keys of this frame that no widget has used yet.
    WidgetKeys free_keys;
    /// `pressed` is the widget that a key presses in this frame. `reached` is the widget to which a
    /// key has moved the focus in this frame. 0 means that there is none.
    ImGuiID pressed = 0, reached = 0;
    bool presses_by_enter = false;
    /// By how many widgets the focus moves after Tab was pressed in a text field: 1, or -1 for
    /// Shift+Tab. `steps_after_field` becomes `steps_soon` in the next frame, and the focus moves
    /// one frame later. So the field can return its text first.
    int steps_after_field = 0, steps_soon = 0;
    /// By how many rows a key such as Page Down moves the focus. The focus moves one frame later,
    /// because the table first has to lay out all its rows.
    int far_steps = 0;
    /// Whether tables lay out all their rows in this frame, not only the rows in view. This is so
    /// after a key such as Page Down, which may move the focus to any row.
    bool leads_far = false;
    ImGuiID window_of_field = 0, window_of_keys = 0;
    std::vector<KeyPanel> panels;  // in the order in which they were opened
    ImGuiID panel = 0;             // the window beside the drawing that has the keyboard; 0: none
    ImGuiID list = 0;              // the open list of choices; 0: none
    Sought sought;
    bool escape_is_here = false;
};
PerToolkit<Focus> focus;

/// For a part of a window, such as a scrolling list, returns the whole window. Tab leads through
/// all widgets of the whole window.
ImGuiID window_around(const ImGuiWindow* window) {
    const auto is_part = [](const ImGuiWindow& each) {
        return (each.Flags & ImGuiWindowFlags_ChildWindow) &&
               !(each.Flags & ImGuiWindowFlags_Popup);
    };
    while (is_part(*window)) window = window->ParentWindow;
    const auto host = focus->hosts.find(window->ID);
    return host == focus->hosts.end() ? window->ID : host->second;
}

/// Returns the window that has the keyboard: the open menu, else the front dialog, else the window
/// beside the drawing that the user has entered with Tab. Returns 0 if the command line has the
/// keyboard.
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

/// Hides the keyboard focus, and gives the keyboard back to the command line. Called when the user
/// has clicked.
void give_keys_to_pointer() {
    focus->shown = false;
    focus->panel = 0;
    for (KeyPanel& panel : focus->panels) panel.by_keys = false;
}

/// Returns the widgets of a window that Tab can reach, in the order in which they are laid out. If
/// `only_fields` is true, returns only the fields.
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
    return stop.role == KeyRole::Entry || stop.role == KeyRole::Chosen ||
           stop.role == KeyRole::EnterOpens;
}

/// Returns the widgets at which Tab stops in a window. In a list of choices, Tab stops at only one
/// row, and the arrow keys lead to the other rows.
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
    // If the first widget is the default button of the dialog, the first Tab skips this button.
    // Enter presses it anyway.
    if (current == all.end()) at = steps < 0 ? -1 : all[0].role == KeyRole::Main ? 1 : 0;
    put_focus(window, all[static_cast<std::size_t>((at % count + count) % count)].widget);
}

bool is_row(const Stop& stop) { return stop.role == KeyRole::Row || stop.role == KeyRole::Opener; }

/// Returns the nearest widget in a direction, such as (0, 1) for Down, or null if there is none.
/// Left and Right don't lead from a row to an icon beside the row.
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

/// Returns the widget that lies `steps` lines below `from`, or above it if `steps` is negative. If
/// there are fewer lines, returns the widget in the last line.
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

/// Moves the focus of a menu down by `steps` lines. A single step down from the last line leads to
/// the first one. A single step up from the first line leads to the last one.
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

/// Moves the focus by `steps` rows through a list. If the user types in a field beside the list,
/// this field stays open.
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
        // If the window has several lists, the arrow keys start in the last one. The lists before
        // it are often filters.
        const auto last = std::find_if(rows.rbegin(), rows.rend(), [](const Stop& stop) {
            return stop.role == KeyRole::MainRow || stop.role == KeyRole::Chosen;
        });
        if (last != rows.rend()) from = std::prev(last.base());
    }
    if (from == rows.end()) {  // no row is chosen: the first step leads to the first row
        from = rows.begin();
        steps -= steps > 0;
    }
    put_focus(window, walk_down(*from, steps, rows).widget);
}

/// Moves the focus by `steps` rows through a list. A longer move, such as Page Down, takes effect
/// one frame later, because the table first has to lay out the rows outside of the view.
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

/// Returns the next row after `present` whose name begins with `letters`, or null if there is none.
/// If `is_word` is true, the row `present` itself is checked, too, and a row with exactly this name
/// is preferred.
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

/// Moves the focus to the next row that begins with the typed letter. Letters that are typed within
/// a second count together: "L" and "a" lead to "Layer".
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

/// Moves the focus of a menu to the next column: right for a `step` of 1, left for -1. If the
/// focused row has a submenu, Right opens the submenu. In the first column of a submenu, Left
/// closes the submenu.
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
void make_key_panel(bool opened) {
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
bool enter_key_panel() {
    if (focus->panels.empty()) return false;
    focus->panel = focus->panels.back().window;
    focus->widgets.erase(focus->panel);  // Tab starts at the first widget
    return true;
}
void leave_key_panel() {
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
    // A dialog that is opened again starts without a focused widget.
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
    if (keys.escape && window == focus->panel) leave_key_panel();
    focus->leads_far = false;
    if (!window) {
        focus->far_steps = 0;
        return;
    }
    if (keys.tab) move_focus(window, keys.tab, false);
    if (menu_is_open()) {
        focus->far_steps = 0;  // drops a Page Down that was meant for a list behind the menu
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
                              found->role == KeyRole::RadioOn;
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

bool pointer_moved_last() { return focus->follows_pointer; }

bool key_focus_is_shown() { return menu_is_open() ? focus->shown_in_menu : focus->shown; }

}  // namespace quv::ui
