/*
 * Records widgets while a frame lays them out and later lists them in the order in which a user
 * reads the screen. `forget_widgets` empties the records, `note_widget` adds to them, and
 * `visible_widgets` sorts them by window and line. The same store counts the uses of each id for
 * `widget_id`. It also holds the label that `scroll_to_widget` asks for, which outlasts
 * `forget_widgets` and is dropped once a hidden widget with that label is noted.
 */
#include "ui/toolkit/widget_notes.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <unordered_map>

#include "base/text.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

struct Note {
    Widget widget;
    const ImGuiWindow* window;  // the whole window, even if the widget is in a scrolling part of it
};

struct Notes {
    std::vector<Note> all;
    std::unordered_map<ImGuiID, int> times_used;  // how often each id was used in this frame
    std::optional<std::string> wanted;
};
PerToolkit<Notes> notes;

// A greater number is nearer to the front. A window that is not in the list gets the size of the
// list, so it counts as in front of all others.
std::size_t depth_of(const ImGuiWindow* window) {
    const ImVector<ImGuiWindow*>& windows = GImGui->Windows;  // from back to front
    return static_cast<std::size_t>(std::find(windows.begin(), windows.end(), window) -
                                    windows.begin());
}

/// Sorts the widgets of one window, beginning at index `begin`, into lines from top to bottom, and
/// each line from left to right.
void sort_for_reading(std::vector<Widget>& widgets, std::size_t begin) {
    const auto first = widgets.begin() + static_cast<std::ptrdiff_t>(begin);
    std::stable_sort(first, widgets.end(),
                     [](const Widget& a, const Widget& b) { return a.place.top < b.place.top; });
    // A line takes in the widgets whose top is not below the middle of its first widget. If that
    // one reaches from 10 to 34, its middle is 22: a widget with its top at 14 joins the line, and
    // one at 40 begins the next.
    for (auto line = first; line != widgets.end();) {
        const float middle = line->place.center().y;
        const auto next = std::find_if(
            line, widgets.end(), [&](const Widget& widget) { return widget.place.top > middle; });
        std::stable_sort(line, next, [](const Widget& a, const Widget& b) {
            return a.place.left < b.place.left;
        });
        // If the first widget's middle were above its own top, `next` would equal `line`. The step
        // by one keeps the loop from standing still.
        line = next == line ? next + 1 : next;
    }
}

}  // namespace

std::vector<Widget> visible_widgets() {
    std::vector<std::pair<std::size_t, const Note*>> in_reach;
    const ImGuiWindow* shade = top_shade();
    // Windows behind the shade are left out. Without a shade, the limit 0 lets all windows
    // through.
    const std::size_t lowest = shade ? depth_of(shade) : 0;
    for (const Note& note : notes->all) {
        const std::size_t depth = depth_of(note.window);
        if (depth >= lowest) in_reach.emplace_back(depth, &note);
    }
    std::stable_sort(in_reach.begin(), in_reach.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    std::vector<Widget> widgets;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < in_reach.size(); ++i) {
        // The depth changes where a new window begins. Each round adds one widget, so `i` is also
        // the index in `widgets` at which that window starts.
        if (i > 0 && in_reach[i].first != in_reach[i - 1].first) {
            sort_for_reading(widgets, begin);
            begin = i;
        }
        widgets.push_back(in_reach[i].second->widget);
    }
    // No change of depth follows the last window, so it is sorted here.
    sort_for_reading(widgets, begin);
    return widgets;
}

std::string describe(const Widget& widget) {
    // A line break in a label or value becomes a space, so the description stays on one line.
    const auto quoted = [](std::string_view text) {
        return '"' + replace_all(text, "\n", " ") + '"';
    };
    std::string line;
    switch (widget.kind) {
        case Widget::Button:
            line = "button " + quoted(widget.label);
            break;
        case Widget::Toggle:
            line = "toggle " + quoted(widget.label) + " = " + widget.state;
            break;
        case Widget::Field:
            line = "field " + quoted(widget.label) + " = " + quoted(widget.state);
            break;
        case Widget::Text:
            line = "text " + quoted(widget.label);
            break;
    }
    return widget.enabled ? line : line + " off";
}

void scroll_to_widget(std::string label) { notes->wanted = std::move(label); }
bool a_widget_is_wanted() { return notes->wanted.has_value(); }

void forget_widgets() {
    notes->all.clear();
    notes->times_used.clear();
}

void note_widget(Widget::Kind kind, std::string_view label, std::string_view state,
                 const ScreenRect& place, bool enabled) {
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    const ImRect whole(place.left, place.top, place.right, place.bottom);
    ImRect seen = whole;
    // Clamps both corners into the clip rectangle. A widget outside it ends up with no width or no
    // height, which the next line tests.
    seen.ClipWithFull(window->ClipRect);
    const bool hidden = seen.GetWidth() <= 0 || seen.GetHeight() <= 0;
    // Scrolling needs the whole rectangle, since the clipped one is empty. The wish is then
    // dropped, so that later frames don't pull the user back.
    if (hidden && notes->wanted == label) {
        ImGui::ScrollToRect(window, whole);
        notes->wanted.reset();
    }
    notes->all.push_back({{kind,
                           std::string(label),
                           std::string(state),
                           {seen.Min.x, seen.Min.y, seen.Max.x, seen.Max.y},
                           enabled,
                           hidden,
                           window->RootWindow->ID},
                          window->RootWindow});
}

ImGuiID widget_id(std::string_view label) {
    // Without the 1, an empty label would give the id of the window itself.
    const ImGuiID scope = ImGui::GetCurrentWindow()->IDStack.back() + 1;
    const std::size_t content = std::hash<std::string_view>()(label);
    ImGuiID id = ImHashData(&content, sizeof content, scope);
    // The first widget with a label keeps the plain id. A second "OK" in the same scope gets an id
    // made from it and the number 1. Ids of equal labels thus depend on the order in which the
    // widgets are laid out.
    const int earlier = notes->times_used[id]++;
    if (earlier > 0) id = ImHashData(&earlier, sizeof earlier, id);
    ImGui::KeepAliveID(id);  // otherwise Dear ImGui forgets a press before the release
    return id;
}

}  // namespace quv::ui
