#include "ui/toolkit/fields.h"

#include <imgui.h>
#include <imgui_stdlib.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// The one field that has the keyboard.
struct Typing {
    ImGuiID widget = 0;
    std::string text, start;
    ImRect box;
    bool has_lines = false;
    bool in_dialog = false;  // where Enter goes on to the main button
    bool laid_out = true;    // in this frame
};
Typing typing;
ImGuiID waiting = 0;  // wants the keyboard as soon as another field has ended

struct Drag {
    ImGuiID id = 0;
    double start = 0;
    float from = 0;
    bool moved = false;
    bool laid_out = true;  // in this frame
};
Drag drag;

bool dropped = false;
EditRun run;

/// Hands the keyboard to the toolkit's field that is laid out next.
void open_field(ImGuiID id) {
    GImGui->InputTextState.ID = 0;  // begins anew, also where it was open before
    GImGui->NavActivateInputId = id;
    GImGui->NavActivateFlags = ImGuiActivateFlags_None;
}

void put_caret_at_end() {
    ImGuiInputTextState& state = GImGui->InputTextState;
    state.Stb.cursor = state.Stb.select_start = state.Stb.select_end = state.CurLenW;
    state.CursorFollow = true;
}

float text_margin() { return in_table() ? 2 : 8; }

void draw_hint(const ImRect& box, std::string_view hint) {
    const float height = std::min(box.GetHeight(), theme::row_height);
    draw_text_in({{box.Min.x + text_margin(), box.Min.y}, {box.Max.x - 4, box.Min.y + height}},
                 theme::muted, hint);
}

/// In a table only the field under the pointer or the keyboard looks like one.
struct FieldColors {
    explicit FieldColors(bool flat) {
        ImGui::PushStyleColor(ImGuiCol_FrameBg, flat ? 0 : theme::field);
        ImGui::PushStyleColor(ImGuiCol_Border, flat ? 0 : theme::border);
    }
    ~FieldColors() { ImGui::PopStyleColor(2); }
};

/// The toolkit's own field; the text in it is always the one that is typed.
void lay_out_text(const ImRect& box, std::string& shown, const FieldLook& look, bool is_open) {
    const bool pointed_at = ImGui::IsMouseHoveringRect(box.Min, box.Max);
    const FieldColors colors(in_table() && !is_open && !pointed_at);
    const bool has_lines = look.lines > 1;
    const float height = has_lines ? theme::row_height : box.GetHeight();
    ImGui::PushStyleVar(ImGuiStyleVar_FramePadding,
                        {text_margin(), std::floor((height - ImGui::GetFontSize()) / 2)});
    ImGui::BeginDisabled(!is_enabled(look.enabled));
    if (has_lines) {
        ImGui::InputTextMultiline("##", &shown, box.GetSize());
    } else {
        ImGui::SetNextItemWidth(box.GetWidth());
        ImGui::InputText("##", &shown, look.selects_all ? ImGuiInputTextFlags_AutoSelectAll : 0);
    }
    ImGui::EndDisabled();
    ImGui::PopStyleVar();
}

void begin_typing(ImGuiID widget, const std::string& text, const FieldLook& look) {
    typing = {.widget = widget, .text = text, .start = text, .has_lines = look.lines > 1};
    take_key_focus(widget, true);
    dropped = false;
    waiting = 0;
    run = EditRun();
}

/// Whether the text has changed.
bool edit_text(ImGuiID widget, const ImRect& box, std::string& text, const FieldLook& look) {
    ImGui::GetCurrentWindow()->DC.CursorPos = box.Min;
    ImGui::PushOverrideID(widget);
    const ImGuiID id = ImGui::GetID("##");
    const bool was_open = typing.widget == widget;
    if (look.take_focus) waiting = widget;
    const bool opens = waiting == widget && !typing.widget;
    if (opens) open_field(id);
    std::string shown = was_open ? typing.text : text;
    want_characters(shown);
    lay_out_text(box, shown, look, was_open);
    ImGui::PopID();

    const bool is_open = GImGui->ActiveId == id;
    bool changed = false;
    if (is_open && !was_open) {
        begin_typing(widget, text, look);
        if (opens && look.lines > 1) put_caret_at_end();
    }
    if (is_open) {
        changed = look.every_letter && shown != typing.text;
        typing.text = shown;
        typing.box = box;
        typing.laid_out = true;
        typing.in_dialog = in_top_modal() && !in_table();  // not when both have just appeared
        draw_frame(box, theme::accent);
    } else if (was_open) {
        changed = !look.every_letter && !dropped && typing.text != typing.start;
        typing = {};
    }
    if (shown.empty()) draw_hint(box, look.hint);
    if (changed) text = std::move(shown);
    return changed;
}

double rounded(double value, int decimals) {
    const double unit = std::pow(10.0, decimals);
    const double scaled = value * unit;
    return std::abs(scaled) < 1e15 ? std::round(scaled) / unit : value;
}

std::string text_of(double value, const NumberLook& look) {
    if (std::isnan(value)) return {};
    return format_shortest(rounded(value, look.decimals)) + std::string(look.unit);
}

std::optional<double> read(std::string_view text, const NumberLook& look) {
    const std::string_view unit = trim(look.unit);
    text = trim(text);
    if (text.ends_with(unit)) text.remove_suffix(unit.size());
    const auto typed = parse_number(trim(text));
    if (!typed) return {};
    return std::clamp(*typed, look.least, look.most);
}

/// While a number is not typed, its field is a handle. Whether it was only clicked.
bool drag_number(ImGuiID id, const ImRect& box, double& value, const NumberLook& look) {
    constexpr float slack = 3;
    const ImGuiIO& io = ImGui::GetIO();
    const bool was_dragged = drag.id == id;
    bool hovered = false, held = false;
    const bool pressed = ImGui::ButtonBehavior(box, id, &hovered, &held);
    if (was_dragged && std::exchange(dropped, false)) {
        value = std::exchange(drag, {}).start;
        return false;
    }
    if (hovered || held) ImGui::SetMouseCursor(ImGuiMouseCursor_ResizeEW);
    if (held && !was_dragged) {
        drag = {.id = id, .start = value, .from = io.MousePos.x};
        dropped = false;
        take_key_focus(id, true);
        run = EditRun();
    }
    if (!was_dragged) return false;
    drag.laid_out = true;
    const float way = io.MousePos.x - drag.from;
    drag.moved |= std::abs(way) > slack;
    if (drag.moved) {
        const double step = look.scale ? (look.most - look.least) / box.GetWidth() : look.drag;
        const double start = std::isnan(drag.start) ? look.least : drag.start;
        value = std::clamp(rounded(start + way * step, look.decimals), look.least, look.most);
    }
    if (held) return false;
    return !std::exchange(drag, {}).moved && pressed;
}

void draw_number(const ImRect& box, double value, bool enabled, const NumberLook& look) {
    const bool flat = in_table() && !ImGui::IsMouseHoveringRect(box.Min, box.Max);
    if (!flat) fill_box(box, theme::field);
    if (look.scale && !std::isnan(value)) {
        const double part = (value - look.least) / (look.most - look.least);
        const float width = box.GetWidth() * static_cast<float>(std::clamp(part, 0.0, 1.0));
        fill_box({box.Min, {box.Min.x + width, box.Max.y}}, theme::accent_fill);
    }
    if (!flat) draw_frame(box, theme::border);
    const std::string shown = text_of(value, look);
    if (shown.empty()) return draw_hint(box, look.hint);
    draw_text_in({{box.Min.x + text_margin(), box.Min.y}, {box.Max.x - 4, box.Max.y}},
                 enabled ? theme::text : theme::disabled, shown);
}

}  // namespace

bool field(std::string_view label, std::string& text, const FieldLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const float height =
        look.lines > 1 ? static_cast<float>(look.lines) * theme::line_height + 10 : widget_height();
    const bool enabled = is_enabled(look.enabled);
    const ImRect box =
        place_field(label, {look.width > 0 ? look.width : 80, height, look.width <= 0}, enabled);
    const ImGuiID id = widget_id(label);
    FieldLook now = look;
    now.take_focus |= enabled && key_stop(id, box, KeyRole::Field).reached;
    const bool changed = edit_text(id, box, text, now);
    note_widget(Widget::Field, label, typing.widget == id ? typing.text : text, rect_of(box),
                enabled);
    tooltip_for(box, look.tooltip);
    return changed;
}

bool number(std::string_view label, double& value, const NumberLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const bool enabled = is_enabled(look.enabled);
    const ImRect box = place_field(
        label, {look.width > 0 ? look.width : 70, widget_height(), look.width <= 0}, enabled);
    const ImGuiID id = widget_id(label);
    const double before = value;
    bool opens = look.take_focus || (enabled && key_stop(id, box, KeyRole::Field).reached);
    const bool is_handle = (look.drag != 0 || look.scale) && typing.widget != id && !opens;
    if (is_handle) {
        ImGui::ItemSize(box.GetSize());
        if (ImGui::ItemAdd(box, id)) {
            opens = enabled && drag_number(id, box, value, look);
            draw_number(box, value, enabled, look);
        }
    }
    std::string text = text_of(value, look);
    if (!is_handle || opens) {
        const bool typed = edit_text(
            id, box, text,
            {.hint = look.hint, .enabled = look.enabled, .take_focus = opens, .selects_all = true});
        if (const auto read_number = typed ? read(text, look) : std::nullopt) value = *read_number;
    }
    note_widget(Widget::Field, label, typing.widget == id ? typing.text : text_of(value, look),
                rect_of(box), enabled);
    tooltip_for(box, look.tooltip);
    return value != before && !(std::isnan(value) && std::isnan(before));
}

bool number(std::string_view label, int& value, const NumberLook& look) {
    NumberLook whole = look;
    whole.decimals = 0;
    double now = value;
    if (!number(label, now, whole)) return false;
    return std::exchange(value, saturate<int>(std::round(now))) != value;
}

EditRun run_of_changes() { return run; }

// --- for the frame ---------------------------------------------------------------

namespace {

/// Keys with which one types and moves in a text.
bool is_for_text(const platform::KeyPress& press) {
    using platform::Key;
    const platform::Modifiers& mods = press.mods;
    if (mods.ctrl && !mods.alt && press.key >= Key::A) {
        constexpr Key known[]{Key::A, Key::C, Key::V, Key::X, Key::Y, Key::Z};
        return std::ranges::find(known, press.key) != std::end(known);
    }
    return press.key < Key::F1 || press.key > Key::F12;
}

ForField for_open_field(const platform::KeyPress& press) {
    using platform::Key;
    if (press.key == Key::Tab) return ForField::Ends;
    if (press.key != Key::Enter) return is_for_text(press) ? ForField::Types : ForField::Ends;
    if (typing.has_lines && !press.mods.ctrl) return ForField::Types;
    return typing.in_dialog ? ForField::Ends : ForField::EndsOnly;
}

}  // namespace

ForField for_field(const platform::Event& event) {
    using namespace platform;
    if (!typing.widget) return ForField::No;
    if (const auto* press = std::get_if<KeyPress>(&event)) return for_open_field(*press);
    if (std::holds_alternative<Typed>(event)) return ForField::Types;
    if (const auto* button = std::get_if<PointerButton>(&event)) {
        const bool inside = typing.box.Contains(ImGui::GetIO().MousePos);
        return inside || !button->down ? ForField::Types : ForField::Ends;
    }
    const bool may_change_all = std::holds_alternative<FilesDropped>(event) ||
                                std::holds_alternative<CloseRequest>(event) ||
                                std::holds_alternative<EndRequest>(event);
    return may_change_all ? ForField::Ends : ForField::No;
}

bool field_is_open() { return typing.widget || drag.id; }

bool field_is_open_in(const ImRect& box) { return typing.widget && box.Contains(typing.box.Min); }

void end_field(bool drop) {
    dropped = drop;
    ImGui::ClearActiveID();
}

void forget_fields() {
    if (typing.widget && !std::exchange(typing.laid_out, false)) typing = {};
    if (drag.id && !std::exchange(drag.laid_out, false)) drag = {};
}

}  // namespace quv::ui
