#include "ui/toolkit/widgets.h"

#include <imgui_internal.h>
#include <imgui_stdlib.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

bool enter_is_free = false;
double repaint = 0;
ImGuiID field_of_lines = 0;

struct Fonted {
    explicit Fonted(TextSize size) { ImGui::PushFont(font(size)); }
    ~Fonted() { ImGui::PopFont(); }
};

ScreenRect place_of(const ImRect& box) { return {box.Min.x, box.Min.y, box.Max.x, box.Max.y}; }

/// The toolkit measures texts without an end itself, and a default string_view
/// has none.
std::string_view with_end(std::string_view text) { return text.data() ? text : ""; }

void draw_text(ImVec2 at, ImU32 color, std::string_view shown) {
    shown = with_end(shown);
    ImGui::GetWindowDrawList()->AddText(at, color, shown.data(), shown.data() + shown.size());
}

struct Pressable {
    ImRect box;
    bool visible, hovered = false, held = false, pressed = false;

    Pressable(std::string_view label, ImVec2 size, bool enabled) {
        const ImVec2 at = ImGui::GetCurrentWindow()->DC.CursorPos;
        box = {at, {at.x + size.x, at.y + size.y}};
        const ImGuiID id = widget_id(label);
        ImGui::ItemSize(size);
        visible = ImGui::ItemAdd(box, id);
        if (visible && enabled) pressed = ImGui::ButtonBehavior(box, id, &hovered, &held);
    }
};

bool button_of_kind(Widget::Kind kind, std::string_view label, std::string_view state,
                    const ButtonLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const Fonted fonted(look.size);
    const std::string_view shown = look.shown.empty() ? label : look.shown;
    const ImVec2 extent = text_extent(shown, look.size);
    const float padding = look.style == ButtonLook::Flat ? 7 : 14;
    const float width = look.width > 0 ? look.width : std::ceil(extent.x) + 2 * padding;
    Pressable part(label, {width, look.height}, look.enabled);
    if (look.style == ButtonLook::Main && look.enabled && enter_is_free && in_top_modal()) {
        enter_is_free = false;
        part.pressed = true;
    }
    note_widget(kind, label, state, place_of(part.box), look.enabled);
    if (!part.visible) return part.pressed;

    ImU32 fill = 0;
    if (look.style == ButtonLook::Main) fill = theme::accent_fill;
    if (look.style == ButtonLook::Framed || look.selected) fill = theme::selected;
    if (part.hovered)
        fill = look.style == ButtonLook::Main ? theme::accent_hovered : theme::hovered;
    if (part.held) fill = look.style == ButtonLook::Main ? theme::accent_fill : theme::pressed;
    if (!look.enabled && look.style != ButtonLook::Flat) fill = theme::selected;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    if (fill) draw.AddRectFilled(part.box.Min, part.box.Max, fill, theme::rounding);
    if (look.style == ButtonLook::Framed) {
        draw.AddRect(part.box.Min, part.box.Max, theme::border, theme::rounding);
    }
    const ImVec2 middle = part.box.GetCenter();
    const ImU32 color = look.enabled ? look.color.value_or(theme::text) : theme::disabled;
    draw_text({std::round(middle.x - extent.x / 2), std::round(middle.y - extent.y / 2)}, color,
              shown);
    if (!look.tooltip.empty()) tooltip(look.tooltip);
    return part.pressed;
}

/// The label of a field to its left, and the width that is left.
void label_beside(std::string_view label, const FieldLook& look) {
    if (look.label_width <= 0) return;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    draw_text({at.x, at.y + (theme::row_height - text_extent(label).y) / 2},
              look.enabled ? theme::text : theme::disabled, label);
    ImGui::SetCursorScreenPos({at.x + look.label_width, at.y});
}

}  // namespace

ImVec2 text_extent(std::string_view shown, TextSize size) {
    shown = with_end(shown);
    want_characters(shown);
    const ImFont* with = font(size);
    return with->CalcTextSizeA(with->FontSize * ImGui::GetIO().FontGlobalScale, FLT_MAX, 0,
                               shown.data(), shown.data() + shown.size());
}

void text(std::string_view shown, const TextLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    shown = with_end(shown);
    want_characters(shown);
    const Fonted fonted(look.size);
    if (look.height > 0) {
        const ImVec2 at = ImGui::GetCursorScreenPos(), extent = text_extent(shown, look.size);
        draw_text({at.x, std::round(at.y + (look.height - extent.y) / 2)}, look.color, shown);
        ImGui::Dummy({extent.x, look.height});
        return note_widget(Widget::Text, shown, "", place_of(GImGui->LastItemData.Rect));
    }
    ImGui::PushStyleColor(ImGuiCol_Text, look.color);
    if (look.wrap_width > 0) ImGui::PushTextWrapPos(ImGui::GetCursorPosX() + look.wrap_width);
    ImGui::TextUnformatted(shown.data(), shown.data() + shown.size());
    if (look.wrap_width > 0) ImGui::PopTextWrapPos();
    ImGui::PopStyleColor();
    note_widget(Widget::Text, shown, "", place_of(GImGui->LastItemData.Rect));
}

bool button(std::string_view label, const ButtonLook& look) {
    return button_of_kind(Widget::Button, label, "", look);
}

bool toggle_button(std::string_view label, bool on, const ButtonLook& look) {
    ButtonLook shown = look;
    shown.selected = on;
    return button_of_kind(Widget::Toggle, label, on ? "on" : "off", shown);
}

bool toggle(std::string_view label, bool& on, bool enabled) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    constexpr float side = 16, gap = 8;
    const ImVec2 extent = text_extent(label);
    Pressable part(label, {side + gap + extent.x, theme::row_height}, enabled);
    if (part.pressed) on = !on;
    note_widget(Widget::Toggle, label, on ? "on" : "off", place_of(part.box), enabled);
    if (!part.visible) return part.pressed;

    const float top = std::round(part.box.GetCenter().y - side / 2);
    const ImVec2 corner{part.box.Min.x, top}, opposite{part.box.Min.x + side, top + side};
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const ImU32 fill = on && enabled ? theme::accent_fill : theme::field;
    draw.AddRectFilled(corner, opposite, fill, 3);
    draw.AddRect(corner, opposite, part.hovered ? theme::muted : theme::border, 3);
    if (on) {
        const ImVec2 tick[]{{corner.x + 3.5f, top + 8},
                            {corner.x + 6.5f, top + 11.5f},
                            {corner.x + 12.5f, top + 4.5f}};
        draw.AddPolyline(tick, 3, enabled ? theme::text : theme::disabled, 0, 1.8f);
    }
    draw_text({opposite.x + gap, std::round(part.box.GetCenter().y - extent.y / 2)},
              enabled ? theme::text : theme::disabled, label);
    return part.pressed;
}

FieldState field(std::string_view label, std::string& content, const FieldLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return {};
    want_characters(content);
    label_beside(label, look);
    ImGui::BeginDisabled(!look.enabled);
    ImGui::PushOverrideID(widget_id(label));
    if (look.take_focus) ImGui::SetKeyboardFocusHere();
    FieldState state;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    if (look.lines > 1) {
        field_of_lines = ImGui::GetID("##");
        const float height = static_cast<float>(look.lines) * ImGui::GetTextLineHeight() + 10;
        state.changed = ImGui::InputTextMultiline("##", &content, {look.width, height});
    } else {
        ImGui::SetNextItemWidth(look.width);
        state.changed = ImGui::InputText("##", &content);
    }
    state.left = ImGui::IsItemDeactivatedAfterEdit();
    const ImRect box = GImGui->LastItemData.Rect;
    if (ImGui::IsItemActive()) {
        ImGui::GetWindowDrawList()->AddRect(box.Min, box.Max, theme::accent, theme::rounding);
    }
    ImGui::PopID();
    ImGui::EndDisabled();
    if (content.empty() && !look.hint.empty()) {
        draw_text({at.x + 8, at.y + 5}, theme::muted, look.hint);
    }
    note_widget(Widget::Field, label, content, place_of(box), look.enabled);
    return state;
}

bool field_takes_enter() { return field_of_lines && GImGui->ActiveId == field_of_lines; }

bool count_field(std::string_view label, int& count, int most, const FieldLook& look) {
    std::string content = std::to_string(count);
    if (!field(label, content, look).changed) return false;
    const auto typed = parse_number(trim(content));
    if (!typed) return false;
    return std::exchange(count, std::clamp(saturate<int>(*typed), 0, most)) != count;
}

std::optional<std::size_t> choice(std::string_view label, std::string_view chosen,
                                  std::span<const std::string> rows, const FieldLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return {};
    label_beside(label, look);
    const ImVec2 extent = text_extent(chosen);
    Pressable part(label, {look.width, theme::row_height}, look.enabled);
    note_widget(Widget::Field, label, chosen, place_of(part.box), look.enabled);
    if (part.visible) {
        ImDrawList& draw = *ImGui::GetWindowDrawList();
        draw.AddRectFilled(part.box.Min, part.box.Max, theme::field, theme::rounding);
        draw.AddRect(part.box.Min, part.box.Max, part.hovered ? theme::muted : theme::border,
                     theme::rounding);
        const ImU32 color = look.enabled ? theme::text : theme::disabled;
        const float middle = std::round(part.box.GetCenter().y);
        const float arrow = part.box.Max.x - 13;
        draw.AddTriangleFilled({arrow - 4, middle - 2}, {arrow + 4, middle - 2},
                               {arrow, middle + 3}, theme::muted);
        ImGui::PushClipRect(part.box.Min, {part.box.Max.x - 22, part.box.Max.y}, true);
        draw_text({part.box.Min.x + 8, std::round(middle - extent.y / 2)}, color, chosen);
        ImGui::PopClipRect();
    }
    std::optional<std::size_t> picked;
    if (const Menu menu(label, part.pressed); menu) {
        ImGui::Dummy({look.width - 10, 0});
        for (std::size_t i = 0; i < rows.size(); ++i) {
            if (menu_row(rows[i], {.checked = rows[i] == chosen})) picked = i;
        }
    }
    return picked;
}

bool menu_row(std::string_view label, const MenuRowLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    constexpr float mark = 22, padding = 10;
    const ImVec2 extent = text_extent(label);
    const float shortcut = look.shortcut.empty() ? 0 : text_extent(look.shortcut).x + 28;
    const float width =
        std::max(mark + extent.x + shortcut + padding, ImGui::GetContentRegionAvail().x);
    Pressable part(label, {width, theme::row_height}, look.enabled);
    note_widget(Widget::Button, label, "", place_of(part.box), look.enabled);
    if (part.visible) {
        ImDrawList& draw = *ImGui::GetWindowDrawList();
        if (part.hovered || look.highlighted) {
            draw.AddRectFilled(part.box.Min, part.box.Max, theme::hovered, theme::rounding);
        }
        const float top = std::round(part.box.GetCenter().y - extent.y / 2);
        const ImU32 color = look.enabled ? theme::text : theme::disabled;
        if (look.checked) {
            const float x = part.box.Min.x + 6, y = part.box.GetCenter().y;
            const ImVec2 tick[]{{x, y}, {x + 3, y + 3.5f}, {x + 9, y - 3.5f}};
            draw.AddPolyline(tick, 3, theme::accent, 0, 1.8f);
        }
        draw_text({part.box.Min.x + mark, top}, color, label);
        draw_text({part.box.Max.x - padding - shortcut + 28, top}, theme::muted, look.shortcut);
    }
    if (part.pressed) ImGui::CloseCurrentPopup();
    return part.pressed;
}

void separator() {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    const float width = ImGui::GetContentRegionAvail().x;
    ImGui::GetWindowDrawList()->AddLine({at.x, at.y + 3}, {at.x + width, at.y + 3},
                                        theme::separator);
    ImGui::Dummy({0, 7});
}

void tooltip(std::string_view shown) {
    constexpr float patience = 0.5f;
    if (!ImGui::IsItemHovered()) return;
    const float left = patience - GImGui->HoveredIdTimer;
    if (left > 0) return repaint_in(left);
    ImGui::BeginTooltip();
    text(shown, {.size = TextSize::Label, .wrap_width = 320});
    ImGui::EndTooltip();
}

void repaint_in(double seconds) { repaint = std::min(repaint, seconds); }

void begin_widgets(bool enter_pressed) {
    enter_is_free = enter_pressed;
    repaint = std::numeric_limits<double>::infinity();
    forget_widgets();
    forget_windows();
}

double end_widgets() {
    put_windows_in_order();
    return repaint;
}

}  // namespace quv::ui
