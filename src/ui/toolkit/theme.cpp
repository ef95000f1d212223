/*
 * Fills a Dear ImGui style with the sizes and colours of the toolkit, so that windows and widgets
 * that Dear ImGui draws itself match the colours in `theme`. The style is first reset and then
 * overwritten, so the result doesn't depend on what it held before.
 */
#include "ui/toolkit/theme.h"

#include "ui/toolkit/inside.h"

namespace quv::ui {

void apply_theme(ImGuiStyle& style) {
    // Has to come first, as it discards all earlier settings. It also loads the dark colours of
    // Dear ImGui, which remain for each colour that is not set below.
    style = ImGuiStyle();
    style.WindowPadding = {12, 10};
    // The vertical padding determines the height of framed widgets: with a font size of 14, a
    // frame is 14 + 2 * 5 = 24 high.
    style.FramePadding = {8, 5};
    style.ItemSpacing = {8, 6};
    style.ItemInnerSpacing = {6, 4};
    style.ScrollbarSize = 11;
    style.WindowRounding = 6;
    style.ChildRounding = theme::rounding;
    style.FrameRounding = theme::rounding;
    style.PopupRounding = 6;
    style.ScrollbarRounding = 6;
    style.GrabRounding = 3;
    style.WindowBorderSize = 1;
    style.PopupBorderSize = 1;
    style.FrameBorderSize = 1;
    style.WindowTitleAlign = {0, 0.5f};
    style.WindowMenuButtonPosition = ImGuiDir_None;
    // Multiplies the opacity of disabled widgets, so they need no colours of their own.
    style.DisabledAlpha = 0.5f;

    // The style stores each colour as four floats from 0 to 1, while `theme` packs it into an
    // integer, so each one is converted here.
    const auto set = [&](ImGuiCol which, Rgba color) {
        style.Colors[which] = ImGui::ColorConvertU32ToFloat4(color);
    };
    // With an alpha of 0, child windows, scrollbar tracks and ordinary table rows show the
    // background behind them.
    const Rgba clear = theme::rgb(0, 0, 0, 0);
    set(ImGuiCol_Text, theme::text);
    set(ImGuiCol_TextDisabled, theme::muted);
    set(ImGuiCol_TextSelectedBg, theme::accent_fill);
    set(ImGuiCol_WindowBg, theme::panel);
    set(ImGuiCol_ChildBg, clear);
    set(ImGuiCol_PopupBg, theme::panel);
    set(ImGuiCol_Border, theme::border);
    set(ImGuiCol_BorderShadow, clear);
    set(ImGuiCol_FrameBg, theme::field);
    set(ImGuiCol_FrameBgHovered, theme::field);
    set(ImGuiCol_FrameBgActive, theme::field);
    set(ImGuiCol_TitleBg, theme::strip);
    set(ImGuiCol_TitleBgActive, theme::strip);
    set(ImGuiCol_TitleBgCollapsed, theme::strip);
    set(ImGuiCol_ScrollbarBg, clear);
    set(ImGuiCol_ScrollbarGrab, theme::border);
    set(ImGuiCol_ScrollbarGrabHovered, theme::muted);
    set(ImGuiCol_ScrollbarGrabActive, theme::muted);
    set(ImGuiCol_Button, theme::selected);
    set(ImGuiCol_ButtonHovered, theme::hovered);
    set(ImGuiCol_ButtonActive, theme::pressed);
    set(ImGuiCol_Header, theme::selected);
    set(ImGuiCol_HeaderHovered, theme::hovered);
    set(ImGuiCol_HeaderActive, theme::pressed);
    set(ImGuiCol_Separator, theme::separator);
    set(ImGuiCol_SeparatorHovered, theme::accent);
    set(ImGuiCol_SeparatorActive, theme::accent);
    set(ImGuiCol_ResizeGrip, theme::separator);
    set(ImGuiCol_ResizeGripHovered, theme::border);
    set(ImGuiCol_ResizeGripActive, theme::accent);
    set(ImGuiCol_CheckMark, theme::accent);
    set(ImGuiCol_SliderGrab, theme::accent);
    set(ImGuiCol_SliderGrabActive, theme::accent_hovered);
    set(ImGuiCol_TableBorderStrong, theme::separator);
    set(ImGuiCol_TableBorderLight, theme::separator);
    set(ImGuiCol_TableHeaderBg, theme::strip);
    set(ImGuiCol_TableRowBg, clear);
    set(ImGuiCol_TableRowBgAlt, theme::rgb(255, 255, 255, 6));
}

}  // namespace quv::ui
