#include "ui/toolkit/menus.h"

#include <algorithm>

#include "base/text.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/layout.h"

namespace quv::ui {
namespace {

ImGuiID popup_id(std::string_view id) {
    return ImHashData(id.data(), id.size(), ImGui::GetCurrentWindow()->IDStack.back());
}

/// Towards the middle of the window, where there is room.
void place_beside(const ImRect& widget) {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    const bool up = widget.GetCenter().y > screen.y / 2;
    const bool to_left = widget.Min.x > screen.x * 0.75f;
    ImGui::SetNextWindowPos(
        {to_left ? widget.Max.x : widget.Min.x, up ? widget.Min.y - 3 : widget.Max.y + 3},
        ImGuiCond_Appearing, {to_left ? 1.0f : 0.0f, up ? 1.0f : 0.0f});
}

/// Beside the row, whatever else the menu around it has there.
void place_beside_row(const ImRect& row, ImVec2 size) {
    constexpr float padding = 5, margin = 4;
    constexpr float pivot = 0.005f;  // without one the toolkit would choose another place
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    const float right = row.Max.x, left = row.Min.x - size.x;
    const float lowest = screen.y - size.y - margin;
    ImGui::SetNextWindowPos({right + size.x > screen.x && left > 0 ? left : right,
                             std::min(row.Min.y - padding, lowest)},
                            0, {0, pivot});
}

}  // namespace

Menu::Menu(std::string_view id, bool open, At at, float least_width, float most_height) {
    const ImGuiID popup = popup_id(id);
    if (open) ImGui::OpenPopupEx(popup);
    if (at == At::Widget) place_beside(GImGui->LastItemData.Rect);
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    const float most = most_height > 0 ? most_height : screen.y - 20;
    ImGui::SetNextWindowSizeConstraints({least_width, 0}, {screen.x - 20, most});
    constexpr float padding = 5;
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
    shown_ =
        ImGui::BeginPopupEx(popup, ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoTitleBar |
                                       ImGuiWindowFlags_NoSavedSettings);
    ImGui::PopStyleVar();
    if (shown_) begin_places({}, 1, least_width - 2 * padding);
}
Menu::~Menu() {
    if (!shown_) return;
    end_places();
    ImGui::EndPopup();
}

bool menu_row(std::string_view label, const MenuRowLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    constexpr float mark = 28, padding = 10, between = 28;
    const float shortcut = look.shortcut.empty() ? 0 : text_extent(look.shortcut).width + between;
    const bool enabled = is_enabled(look.enabled);
    const ImRect box = place_widget(
        {mark + text_extent(label).width + shortcut + padding, theme::row_height, true});
    const Pressable part(label, box, enabled);
    note_widget(Widget::Button, label, "", rect_of(box), enabled);
    if (part.visible) {
        if (part.hovered || look.highlighted) fill_box(box, theme::hovered);
        const ImVec2 at_mark{box.Min.x + 13, box.GetCenter().y};
        if (look.checked) {
            draw_tick(at_mark, theme::accent);
        } else if (look.swatch) {
            fill_box({{at_mark.x - 6, at_mark.y - 6}, {at_mark.x + 6, at_mark.y + 6}},
                     *look.swatch | theme::rgb(0, 0, 0), 2);
        } else if (enabled) {
            paint_icon(look.icon, {at_mark.x - 11, box.Min.y, at_mark.x + 11, box.Max.y});
        }
        const float end = box.Max.x - padding;
        const bool whole =
            draw_text_in({{box.Min.x + mark, box.Min.y}, {end - shortcut, box.Max.y}},
                         enabled ? theme::text : theme::disabled, label);
        draw_text_in({{end - shortcut, box.Min.y}, {end, box.Max.y}}, theme::muted, look.shortcut,
                     1);
        tooltip(look.tooltip.empty() && !whole ? label : look.tooltip);
    }
    if (part.pressed && look.closes) ImGui::CloseCurrentPopup();
    return part.pressed;
}

SubMenu::SubMenu(std::string_view label) {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    constexpr float mark = 28, arrow = 24, padding = 5;
    // On its way to the menu the pointer may cross another row.
    constexpr float patience = 0.15f;
    const ImGuiContext& context = *GImGui;
    const ImGuiID popup = popup_id(label);
    const bool is_open = ImGui::IsPopupOpen(popup, 0);
    const Pressable part(
        label, place_widget({mark + text_extent(label).width + arrow, theme::row_height, true}));
    note_widget(Widget::Button, label, "", rect_of(part.box));
    if (part.hovered || is_open) fill_box(part.box, theme::hovered);
    draw_text_in({{part.box.Min.x + mark, part.box.Min.y}, part.box.Max}, theme::text, label);
    draw_arrow({part.box.Max.x - 12, part.box.GetCenter().y}, theme::muted, ImGuiDir_Right);

    const bool rests = context.HoveredIdTimer > patience;
    const ImGuiID hovered = context.HoveredIdPreviousFrame;
    const bool over_menu = context.HoveredWindow == ImGui::GetCurrentWindow();
    if (over_menu && hovered != 0 && !rests) repaint_in(patience);
    const bool leaves = over_menu && hovered != 0 && hovered != part.id && rests;
    if (is_open && leaves) ImGui::ClosePopupToLevel(context.BeginPopupStack.Size, true);
    if (!is_open && (part.pressed || (part.hovered && rests))) ImGui::OpenPopupEx(popup);
    const ImGuiWindow* menu =
        is_open ? context.OpenPopupStack[context.BeginPopupStack.Size].Window : nullptr;
    place_beside_row(part.box, menu ? menu->Size : ImVec2());
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
    shown_ = ImGui::BeginPopupEx(popup, ImGuiWindowFlags_ChildMenu | ImGuiWindowFlags_ChildWindow |
                                            ImGuiWindowFlags_AlwaysAutoResize |
                                            ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoTitleBar |
                                            ImGuiWindowFlags_NoSavedSettings |
                                            ImGuiWindowFlags_NoNavFocus);
    ImGui::PopStyleVar();
    if (shown_) begin_places({}, 1, 190);
}
SubMenu::~SubMenu() {
    if (!shown_) return;
    end_places();
    ImGui::EndPopup();
}

bool DropDown::field_is_pressed(std::string_view label, std::string_view chosen,
                                const ChoiceLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const bool enabled = is_enabled(look.enabled);
    const ImRect box = place_field(
        label, {look.width > 0 ? look.width : 100, widget_height(), look.width <= 0}, enabled);
    const Pressable part(label, box, enabled);
    note_widget(Widget::Field, label, chosen, rect_of(box), enabled);
    if (!part.visible) return part.pressed;
    if (!in_table() || part.hovered) {
        fill_box(box, theme::field);
        draw_frame(box, part.hovered ? theme::muted : theme::border);
    }
    const float middle = box.GetCenter().y;
    draw_arrow({box.Max.x - 13, middle}, theme::muted);
    float end = box.Max.x - 22;
    if (look.swatch) {
        fill_box({{end - 10, middle - 5}, {end, middle + 5}}, *look.swatch | theme::rgb(0, 0, 0),
                 2);
        end -= 14;
    }
    const bool whole =
        draw_text_in({{box.Min.x + (in_table() ? 2 : 8), box.Min.y}, {end, box.Max.y}},
                     enabled ? theme::text : theme::disabled, chosen);
    tooltip(look.tooltip.empty() && !whole ? chosen : look.tooltip);
    return part.pressed;
}

float DropDown::box_width() { return GImGui->LastItemData.Rect.GetWidth(); }

SplitButton::SplitButton(std::string_view label, const ButtonLook& look)
    : parts_(lay_out(label, look)), menu_(label, parts_.arrow) {}

SplitButton::Parts SplitButton::lay_out(std::string_view label, const ButtonLook& look) {
    const Row row({.gap = 1});
    const bool pressed = button(label, look);
    const std::string more = message("More {} options", ascii_lower(label));
    return {pressed, button(more, {.style = look.style,
                                   .width = 18,
                                   .height = look.height,
                                   .enabled = look.enabled,
                                   .shown = "▾",
                                   .tooltip = more})};
}

bool menu_is_open() { return !GImGui->OpenPopupStack.empty(); }
void close_menus() {
    if (menu_is_open()) ImGui::ClosePopupToLevel(0, false);
}

}  // namespace quv::ui
