#include "ui/toolkit/inside.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "ui/toolkit/clicks.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/text_lines.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr std::string_view ellipsis = "…";

/// Returns the part of a text that fits into a width, and how wide this part is.
std::pair<std::string_view, float> fitting(std::string_view shown, float room) {
    const char* end = nullptr;
    const ImVec2 extent =
        ImGui::GetFont()->CalcTextSizeA(ImGui::GetFontSize(), std::max(room, 1.0f), 0, shown.data(),
                                        shown.data() + shown.size(), &end);
    return {{shown.data(), static_cast<std::size_t>(end - shown.data())}, extent.x};
}

/// The widget on which the pointer rests, and the time at which the pointer came to rest.
struct Resting {
    ImGuiID widget = 0;
    int frame = 0;
    double since = 0;
};

/// What the user has done with the pointer and the keys.
struct Person {
    Resting resting;
    /// The user has clicked or pressed a key since the pointer last moved. Until the pointer moves
    /// again, no tooltip opens.
    bool pointer_is_stale = false;
    std::uint64_t acts = 0;
};
PerToolkit<Person> person;

double seconds_at_rest(const ImRect& box) {
    const ImGuiID widget = ImHashData(&box.Min, sizeof box.Min, ImGui::GetCurrentWindow()->ID);
    const int frame = ImGui::GetFrameCount();
    Resting& resting = person->resting;
    const bool rests_on = resting.widget == widget && resting.frame >= frame - 1;
    resting = {widget, frame, rests_on ? resting.since : ImGui::GetTime()};
    return ImGui::GetTime() - resting.since;
}

/// Places the next tooltip where it covers nothing that the user is about to press. For a widget
/// near the lower end of a dialog, the tooltip stands below the dialog. For a widget in a fixed
/// panel above or below the drawing, such as the ribbon, the tooltip stands beside the panel, over
/// the drawing. All other tooltips stand at the pointer.
void place_tooltip(const ImRect& box) {
    constexpr float highest_panel = 150, near = 60;
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    const ImRect panel = ImGui::GetCurrentWindow()->RootWindow->Rect();
    if (in_top_modal() && panel.Max.y - box.Max.y < near && panel.Max.y + near < screen.y)
        return ImGui::SetNextWindowPos({box.Min.x, panel.Max.y + 2});
    if (panel.GetWidth() < screen.x || panel.GetHeight() > highest_panel) return;
    // At the left edge of the screen, the tooltip begins at `x`. At the right edge, it ends at `x`.
    // In between, its position changes gradually. So the tooltip never extends beyond the screen.
    const float x = box.GetCenter().x, along = x / screen.x;
    if (panel.GetCenter().y < screen.y / 2) {
        ImGui::SetNextWindowPos({x, panel.Max.y + 2}, ImGuiCond_Always, {along, 0});
    } else {
        ImGui::SetNextWindowPos({x, panel.Min.y - 2}, ImGuiCond_Always, {along, 1});
    }
}

}  // namespace

void note_user_input(const platform::Event& event) {
    using namespace platform;
    const auto* button = std::get_if<PointerButton>(&event);
    const auto* key = std::get_if<KeyPress>(&event);
    const bool presses = (button && button->down) || key;
    const bool types = std::holds_alternative<Typed>(event) || (key && key->key != Key::None);
    const bool turns = std::holds_alternative<Wheel>(event);
    // The next click is not the second click of a double click.
    if (types || turns) forget_clicks();
    person->acts += presses || types || turns;
    if (presses) {
        person->pointer_is_stale = true;
        person->resting = {};
    } else if (std::holds_alternative<PointerMove>(event)) {
        person->pointer_is_stale = false;
    }
}

bool pointer_is_stale() { return person->pointer_is_stale; }
std::uint64_t acts_so_far() { return person->acts; }

bool has_gpu() { return ImGui::GetIO().BackendRendererUserData != nullptr; }

Pressable::Pressable(std::string_view label, const ImRect& place, bool enabled, KeyRole role)
    : box(place), id(widget_id(label)) {
    ImGui::GetCurrentWindow()->DC.CursorPos = box.Min;
    ImGui::ItemSize(box.GetSize());
    visible = ImGui::ItemAdd(box, id);
    if (!enabled) return;
    const KeyTouch keys = key_stop(id, box, role);
    name_stop(label);
    if (visible) pressed = ImGui::ButtonBehavior(box, id, &hovered, &held);
    if (pressed) take_key_focus(id);
    pressed |= keys.pressed;
    has_focus = visible && keys.focused;
}

Pressable::~Pressable() {
    if (has_focus) draw_key_focus(box);
}

void draw_key_focus(const ImRect& box) {
    ImGui::GetWindowDrawList()->AddRect(box.Min, box.Max, ImGui::GetColorU32(theme::focus),
                                        theme::rounding, 0, 1.5f);
}

// --- drawing -------------------------------------------------------------------

void draw_text(ImVec2 at, Rgba color, std::string_view text) {
    const Drawable drawable(text);
    const std::string_view shown = drawable;
    if (is_long(shown)) return draw_lines(at, color, shown, *lines_of(shown, 0));
    const std::string letters = from_left_to_right(shown);
    ImGui::GetWindowDrawList()->AddText(at, ImGui::GetColorU32(color), letters.data(),
                                        letters.data() + letters.size());
}

bool draw_text_in(const ImRect& box, Rgba color, std::string_view text, float align) {
    if (color == theme::text && in_chosen_row()) color = theme::on_accent;
    const Drawable drawable(text);
    const std::string_view shown = drawable;
    const float room = box.GetWidth() + 0.5f;
    auto [part, width] = fitting(shown, room);
    const bool whole = part.size() == shown.size();
    std::string cut;
    if (!whole) {
        part = fitting(shown, room - fitting(ellipsis, room).second).first;
        cut = std::string(trim(part)) + std::string(ellipsis);
        part = cut;
        width = box.GetWidth();
    }
    draw_text({std::round(box.Min.x + (box.GetWidth() - width) * align),
               std::round(box.GetCenter().y - ImGui::GetFontSize() / 2)},
              color, part);
    return whole;
}

void fill_box(const ImRect& box, Rgba color, float rounding) {
    ImGui::GetWindowDrawList()->AddRectFilled(box.Min, box.Max, ImGui::GetColorU32(color),
                                              rounding);
}

void draw_frame(const ImRect& box, Rgba color, float rounding) {
    ImGui::GetWindowDrawList()->AddRect(box.Min, box.Max, ImGui::GetColorU32(color), rounding);
}

void draw_swatch(const ImRect& box, Rgba color) {
    fill_box(box, color | theme::rgb(0, 0, 0), 2);
    draw_frame(box, theme::muted, 2);
}

void draw_arrow(ImVec2 middle, Rgba color, ImGuiDir direction) {
    const float x = std::round(middle.x), y = std::round(middle.y);
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const Rgba shown = ImGui::GetColorU32(color);
    if (direction == ImGuiDir_Right) {
        draw.AddTriangleFilled({x - 2, y - 4}, {x + 3, y}, {x - 2, y + 4}, shown);
    } else if (direction == ImGuiDir_Up) {
        draw.AddTriangleFilled({x - 4, y + 2}, {x, y - 3}, {x + 4, y + 2}, shown);
    } else {
        draw.AddTriangleFilled({x - 4, y - 2}, {x + 4, y - 2}, {x, y + 3}, shown);
    }
}

void draw_tick(ImVec2 middle, Rgba color) {
    const ImVec2 points[]{{middle.x - 4.5f, middle.y},
                          {middle.x - 1.5f, middle.y + 3.5f},
                          {middle.x + 4.5f, middle.y - 3.5f}};
    ImGui::GetWindowDrawList()->AddPolyline(points, 3, ImGui::GetColorU32(color), 0, 1.8f);
}

void tooltip_for(const ImRect& box, std::string_view shown) {
    constexpr double patience = 0.5;
    if (!why_disabled().empty()) shown = why_disabled();
    if (person->pointer_is_stale || shown.empty() || !ImGui::IsWindowHovered() ||
        !ImGui::IsMouseHoveringRect(box.Min, box.Max)) {
        return;
    }
    const double left = patience - seconds_at_rest(box);
    if (left > 0) return repaint_in(left);
    place_tooltip(box);
    ImGui::BeginTooltip();
    begin_places({}, 2);
    text(shown, {.size = TextSize::Label, .wrap_width = 320});
    end_places();
    ImGui::EndTooltip();
}

}  // namespace quv::ui
