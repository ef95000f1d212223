/*
 * Draws rows of tabs as child windows of Dear ImGui that scroll sideways without a scrollbar.
 * `TabStrip` opens the child window in its constructor and closes it in its destructor, so calls
 * of `tab` belong between the two. Each call places one tab, brings it into view if it is current,
 * draws it and reports a press on the tab or its cross. What has to last between frames, such as
 * the measured width of the tabs, is kept in the state storage of the windows.
 */
#include "ui/toolkit/tabs.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

constexpr float margin = 12, cross_width = 20;

// The child window is opened with `NoScrollWithMouse`, so the wheel moves the strip only through
// this function. Both wheel axes count: one step of -1 on either moves the view 60 points to the
// right.
void move_with_wheel() {
    constexpr float points_per_step = 60;
    const ImGuiIO& io = ImGui::GetIO();
    const float steps = io.MouseWheel + io.MouseWheelH;
    if (steps != 0 && ImGui::IsWindowHovered()) {
        ImGui::SetScrollX(ImGui::GetScrollX() - steps * points_per_step);
    }
}

/// Scrolls the strip to the current tab if another tab has become current, or if the width of the
/// tab or of the strip has changed.
void bring_into_sight(ImGuiID current, const ImRect& box) {
    // The storage holds one hash of the tab's ID and both widths. As long as it is unchanged,
    // nothing scrolls, so the user can move the current tab out of view with the wheel and it
    // stays there.
    ImGuiWindow* window = ImGui::GetCurrentWindow();
    const float widths[]{window->Size.x, box.GetWidth()};
    const int now = static_cast<int>(ImHashData(widths, sizeof widths, current));
    int* last = window->StateStorage.GetIntRef(window->ID);
    if (std::exchange(*last, now) == now) return;
    ImGui::ScrollToRect(window, box, ImGuiScrollFlags_KeepVisibleEdgeX);
    // Dear ImGui applies the new scroll position when the window begins in the next frame, so
    // another frame is needed.
    repaint_in(0);
}

struct TabColors {
    Rgba fill, text;
};
// `passing` takes precedence over `current`, and both over `hovered`. An idle tab gets the fill 0,
// for which `draw_slanted` draws a line instead of a shape.
TabColors colors_of(const TabLook& look, bool hovered) {
    if (look.passing)
        return look.current ? TabColors{theme::passing, theme::rgb(0, 0, 0)}
                            : TabColors{theme::passing_dark, theme::passing};
    if (look.current) return {look.joins ? theme::panel : theme::selected, theme::text};
    return hovered ? TabColors{theme::hovered, theme::text} : TabColors{0, theme::muted};
}

void draw_upright(const ImRect& box, Rgba fill) {
    ImGui::GetWindowDrawList()->AddRectFilled(box.Min, box.Max, ImGui::GetColorU32(fill),
                                              theme::rounding, ImDrawFlags_RoundCornersTop);
}
/// Draws a tab that leans to the right. A tab without a fill is separated from the next one by a
/// line.
void draw_slanted(const ImRect& box, Rgba fill) {
    constexpr float slant = 7;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    // The corners go clockwise, as Dear ImGui expects for smooth edges. In a box from x = 0 to
    // 100, the top edge runs from 7 to 100 and the bottom edge from 0 to 93.
    const ImVec2 corners[]{{box.Min.x + slant, box.Min.y},
                           {box.Max.x, box.Min.y},
                           {box.Max.x - slant, box.Max.y},
                           {box.Min.x, box.Max.y}};
    if (fill != 0) return draw.AddConvexPolyFilled(corners, 4, ImGui::GetColorU32(fill));
    draw.AddLine({box.Max.x, box.Min.y + 3}, {box.Max.x - slant, box.Max.y - 3},
                 ImGui::GetColorU32(theme::border));
}

void draw_line_below(const ImRect& box) {
    constexpr float inset = 10, width = 2;
    fill_box({{box.Min.x + inset, box.Max.y - width}, {box.Max.x - inset, box.Max.y}},
             theme::accent);
}

bool cross(const ImRect& box, std::string_view label) {
    const Pressable part(label, box);
    note_widget(Widget::Button, label, "", rect_of(box));
    if (part.visible) {
        if (part.hovered) fill_box(box, theme::hovered);
        draw_text_in(box, theme::muted, "×", 0.5f);
        tooltip(label);
    }
    return part.pressed;
}

}  // namespace

TabStrip::TabStrip(std::string_view id, float height, Width width) {
    constexpr float usual = 100;
    id_ = ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->IDStack.back());
    // The width that the tabs took in the last frame, or 100 in the first one. Only `AsTabsNeed`
    // uses it, since the tabs are not measured until the strip ends.
    const float needed = ImGui::GetCurrentWindow()->StateStorage.GetFloat(id_, usual);
    const ImRect box = width == Fills
                           ? place_widget({.width = usual, .height = height, .fills = true})
                           : place_widget({.width = needed, .height = height, .gives_way = true});
    // For Dear ImGui, a width of 0 would mean all the width that is left.
    ImGui::BeginChild(id_, {std::max(box.GetWidth(), 1.0f), box.GetHeight()}, false,
                      ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse |
                          ImGuiWindowFlags_NoMove);
    move_with_wheel();
    begin_row(height, 2);
}
TabStrip::~TabStrip() {
    // The width has to be read before `EndChild`, but stored after it: only then is the window
    // current again in whose storage the constructor looks for `id_`.
    const float width = end_places().width;
    ImGui::EndChild();
    float* last = ImGui::GetCurrentWindow()->StateStorage.GetFloatRef(id_);
    if (std::exchange(*last, width) != width) repaint_in(0);
}

TabPress tab(std::string_view label, const TabLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return {};
    const Fonted fonted(TextSize::Label);
    const float words = std::ceil(text_extent(label, TextSize::Label).width) + 2 * margin;
    // The cross reuses half of the right margin. For a label 50 wide, `words` is 74 and `width` is
    // 88, so the cross begins at 68, which is 6 after the end of the label.
    const float width = words + (look.closes.empty() ? 0 : cross_width - margin / 2);
    const ImRect box = place_widget({width, ImGui::GetWindowHeight()});
    const Pressable part(label, {box.Min, {box.Min.x + words, box.Max.y}});
    const ImGuiLastItemData own = GImGui->LastItemData;
    note_widget(Widget::Button, label, "", rect_of(part.box));
    // Stands outside the check of `visible`, because a current tab that is out of view is the one
    // that has to scroll.
    if (look.current) bring_into_sight(part.id, box);
    if (part.visible) {
        const TabColors colors = colors_of(look, part.hovered);
        look.slanted ? draw_slanted(box, colors.fill) : draw_upright(box, colors.fill);
        if (look.current && look.joins) draw_line_below(box);
        if (look.marked)
            draw_frame({{box.Min.x + 2, box.Min.y + 2}, {box.Max.x - 2, box.Max.y - 2}},
                       theme::accent);
        draw_text({box.Min.x + margin, std::round(box.GetCenter().y - ImGui::GetFontSize() / 2)},
                  colors.text, label);
        tooltip(look.tooltip);
    }
    TabPress press{part.pressed};
    if (!look.closes.empty()) {
        const float left = box.Max.x - cross_width;
        press.closed = cross({{left, box.Min.y + 2}, {box.Max.x - 2, box.Max.y - 2}}, look.closes);
    }
    GImGui->LastItemData = own;  // a context menu or tooltip belongs to the tab, not to its cross
    return press;
}

}  // namespace quv::ui
