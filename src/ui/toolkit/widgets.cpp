/*
 * Lays out and draws the basic widgets, such as texts, buttons, check boxes, list rows and colour
 * swatches. Those that can be pressed measure themselves, claim a place, make a `Pressable` there,
 * and draw only if it is visible; the press is returned either way. Widgets with a label or text
 * are also noted for `visible_widgets`. `begin_widgets` has to run before the widgets of a frame
 * and `end_widgets` after them, since they share the state that is reset in between, including the
 * time of the next repaint.
 */
#include "ui/toolkit/widgets.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/text.h"
#include "ui/toolkit/clicks.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/invalid_input.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/popups.h"
#include "ui/toolkit/text_lines.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

PerToolkit<double> repaint;  // seconds until the next frame that was requested
PerToolkit<platform::Modifiers> held;

// The result 0 means that no background is drawn, which happens only for a flat button that is
// neither selected, hovered nor held. A fill of the button's own gives way while the button is
// held, so that the press can be seen. A disabled main button looks like an ordinary one.
Rgba fill_of(const ButtonLook& look, const Pressable& part, bool enabled) {
    if (look.fill && enabled && !part.held) return *look.fill;
    const bool is_down = look.style == ButtonLook::Framed && look.selected;
    const bool is_main = (look.style == ButtonLook::Main || is_down) && enabled;
    if (part.held) return is_main ? theme::accent_fill : theme::pressed;
    if (part.hovered) return is_main ? theme::accent_hovered : theme::hovered;
    if (is_main) return theme::accent_fill;
    return look.style != ButtonLook::Flat || look.selected ? theme::selected : 0;
}

/// Returns the colour of a button's text. While the pointer is over the button, its background is
/// brighter, and a muted text would be hard to read. So it gets the usual text colour.
Rgba text_of(const ButtonLook& look, Rgba fill, bool hovered) {
    if (look.color && !(hovered && look.color == theme::muted)) return *look.color;
    const bool is_accent = fill == theme::accent_fill || fill == theme::accent_hovered;
    return is_accent ? theme::on_accent : theme::text;
}

// A main button that also cancels gets the role `Close`, which stands for both.
KeyRole role_of(const ButtonLook& look) {
    if (look.style != ButtonLook::Main) return look.cancels ? KeyRole::Cancel : KeyRole::Plain;
    return look.cancels ? KeyRole::Close : KeyRole::Main;
}

bool button_of_kind(Widget::Kind kind, std::string_view label, std::string_view state,
                    const ButtonLook& look) {
    // Dear ImGui sets this when a window's content is not shown, for example when it is collapsed.
    // The button is then neither placed nor noted.
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const Fonted fonted(look.size);
    const std::string_view shown = look.shown.empty() ? label : look.shown;
    const float padding = look.style == ButtonLook::Flat ? 7 : 14;
    const Size extent = text_extent(shown, look.size);
    const bool enabled = is_enabled(look.enabled);
    // A text 40.3 wide in a framed button gives 41 + 2 * 14 = 69. A width or height set in `look`
    // replaces the measured one.
    const ImRect box =
        place_widget({.width = look.width > 0 ? look.width : std::ceil(extent.width) + 2 * padding,
                      .height = look.height > 0 ? look.height : widget_height(),
                      .fills = look.fills,
                      .gives_way = look.gives_way});
    const Pressable part(label, box, enabled, role_of(look));
    // Comes before the test for visibility, so that `scroll_to_widget` can find a button that is
    // out of view.
    note_widget(kind, label, state, rect_of(box), enabled);
    if (!part.visible) return part.pressed;

    const Rgba fill = fill_of(look, part, enabled);
    if (fill) fill_box(box, fill);
    if (look.style == ButtonLook::Framed) draw_frame(box, theme::border);
    bool whole = true;
    if (!look.icon.empty()) {
        paint_icon(look.icon, rect_of(box), enabled && !look.faint);
    } else {
        // The margin shrinks before the text is cut. In a box 60 wide, a text 50 wide leaves 5 on
        // each side, so the margin is 5 instead of 14. If the text is wider than the box, `spare`
        // is negative and the full padding stays.
        const float spare = (box.GetWidth() - extent.width) / 2;
        const float margin = spare >= 0 ? std::min(padding, spare) : padding;
        const ImRect inside({box.Min.x + margin, box.Min.y}, {box.Max.x - margin, box.Max.y});
        const Rgba color = enabled ? text_of(look, fill, part.hovered) : theme::disabled;
        whole = draw_text_in(inside, color, shown, 0.5f);
    }
    // A text that did not fit is shown in the tooltip, unless the button has a tooltip of its own.
    tooltip(look.tooltip.empty() && !whole ? shown : look.tooltip);
    return part.pressed;
}

// The label is not drawn, so it becomes the tooltip if there is no other. Without a set width the
// button is square, whatever the length of its label.
ButtonLook icon_look(std::string_view icon, std::string_view label, ButtonLook look) {
    look.style = ButtonLook::Flat;
    look.icon = icon;
    if (look.tooltip.empty()) look.tooltip = label;
    if (look.width <= 0) look.width = look.height > 0 ? look.height : widget_height();
    return look;
}

/// Lays out a check box or a radio button: the label, and the room for the mark. The label stands
/// to the right of the mark. In a `Form`, the label stands to the left.
Pressable mark(std::string_view label, bool on, const ToggleLook& look,
               KeyRole role = KeyRole::Plain) {
    constexpr float side = 16, between = 8;
    constexpr float behind = 8;  // space after the label, before the next widget in the row
    const bool enabled = is_enabled(look.enabled);
    const Size extent = text_extent(label);
    // A label 40 wide gives 16 + 8 + 40 + 8 = 72.
    const float with_label = side + between + extent.width + behind;
    const ImRect place = place_field(label, {with_label, widget_height()}, enabled);
    // With the label to the right, the box takes in both, so a click on the label counts too. In a
    // `Form`, only the strip with the mark can be pressed.
    const ImRect box =
        label_is_beside() ? ImRect(place.Min, {place.Min.x + side, place.Max.y}) : place;
    const Pressable part(label, box, enabled, role);
    // `toggle` flips its value only after this call, so the press is already counted in here, and
    // the note has the new state.
    note_widget(Widget::Toggle, label, on != part.pressed ? "on" : "off", rect_of(box), enabled);
    if (part.visible && !label_is_beside()) {
        const ImRect beside({box.Min.x + side + between, box.Min.y}, box.Max);
        draw_text_in(beside, enabled ? theme::text : theme::disabled, label);
    }
    tooltip(look.tooltip);
    return part;
}

}  // namespace

// --- texts -------------------------------------------------------------------

Size text_extent(std::string_view text, TextSize size, float room) {
    // `shown` is a view of what `drawable` holds, so `drawable` has to stay alive as long as the
    // view is used.
    const Drawable drawable(text);
    const std::string_view shown = drawable;
    const Fonted fonted(size);
    // Text that wraps or is long is measured as lines, in the same way as `text` lays it out. The
    // rest is measured directly, without a limit on its width.
    if (room > 0 || is_long(shown)) return lines_of(shown, room)->extent;
    want_characters(shown);
    const ImVec2 extent = ImGui::GetFont()->CalcTextSizeA(
        ImGui::GetFontSize(), FLT_MAX, 0, shown.data(), shown.data() + shown.size());
    return {extent.x, extent.y};
}

void text(std::string_view written, const TextLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    const Drawable drawable(written);
    const std::string_view shown = drawable;
    const Fonted fonted(look.size);
    // A width in `look` goes before that of the surrounding layout. If both are 0, the text does
    // not wrap.
    const float room = look.wrap_width > 0 ? look.wrap_width : wrap_width();
    const auto lines = lines_of(shown, room);
    const Size& extent = lines->extent;
    const ImRect box = place_widget(
        {.width = std::ceil(extent.width), .height = extent.height, .gives_way = !look.whole});
    // `ItemSize` moves the layout on and `ItemAdd` tells whether the box is in view. A text out of
    // view thus still takes up its room and is noted, but not drawn.
    ImGui::ItemSize(box.GetSize());
    note_widget(Widget::Text, written, "", rect_of(box));
    if (!ImGui::ItemAdd(box, 0)) return;
    if (room > 0) {
        // Only text that does not wrap can be cut at the side, so only that branch shows the whole
        // text in a tooltip.
        draw_lines(box.Min, look.color, shown, *lines);
    } else if (!draw_text_in(box, look.color, shown)) {
        tooltip(shown);
    }
}

void long_text(std::string_view shown, const TextLook& look, float highest) {
    const float room = look.wrap_width > 0 ? look.wrap_width : wrap_width();
    // Measured with the same size and width with which it would be drawn. A text that fits needs
    // no scroll area.
    if (text_extent(shown, look.size, room).height <= highest) return text(shown, look);
    // The name comes from `widget_id`, which counts repeated uses, so two long texts in one window
    // get different areas.
    const ScrollArea area(std::to_string(widget_id("long text")), {.height = highest});
    text(shown, {.size = look.size, .color = look.color});  // the text wraps before the scroll bar
}

void muted_text(std::string_view shown) {
    text(shown, {.size = TextSize::Label, .color = theme::muted});
}

void caption(std::string_view shown) {
    text(shown, {.size = TextSize::Body, .color = theme::heading});
}

void read_only_value(std::string_view label, std::string_view value, std::string_view explained) {
    if (ImGui::GetCurrentWindow()->SkipItems) return;
    const Drawable drawable(value);
    const auto lines = lines_of(drawable, field_width());
    const bool is_long = lines->pieces.size() > 1;
    const float height = is_long ? lines->extent.height + 6 : widget_height();
    const ImRect box = place_field(label, {lines->extent.width, height, true});
    ImGui::ItemSize(box.GetSize());
    // Label and value share one note, such as "Width: 5", so a reader finds the value by its
    // label.
    note_widget(Widget::Text, message("{}: {}", label, value), "", rect_of(box));
    if (!ImGui::ItemAdd(box, 0)) return;
    bool whole = true;
    if (is_long) {
        draw_lines({box.Min.x, box.Min.y + 3}, theme::text, drawable, *lines);
    } else {
        whole = draw_text_in(box, theme::text, value);
    }
    // A value that was cut matters more than its explanation, so the tooltip then shows the value.
    tooltip(whole ? explained : value);
}

// --- buttons -----------------------------------------------------------------

bool button(std::string_view label, const ButtonLook& look) {
    return button_of_kind(Widget::Button, label, "", look);
}

// `on` is not changed here. The caller acts on the returned press, so the note and the look have
// the state before it.
bool toggle_button(std::string_view label, bool on, const ButtonLook& look) {
    ButtonLook shown = look;
    shown.selected = on;
    return button_of_kind(Widget::Toggle, label, on ? "on" : "off", shown);
}

bool icon_button(std::string_view icon, std::string_view label, const ButtonLook& look) {
    return button(label, icon_look(icon, label, look));
}

bool icon_toggle(std::string_view icon, std::string_view label, bool on, const ButtonLook& look) {
    return button_of_kind(Widget::Toggle, label, on ? "on" : "off", icon_look(icon, label, look));
}

void icon(std::string_view key) {
    // The empty label and the disabled state make this a picture that only shows something.
    const Picture picture("", {widget_height(), widget_height()}, {.enabled = false});
    if (picture.visible()) paint_icon(key, picture.place());
}

Answer ok_cancel(std::string_view ok, bool enabled, std::string_view tooltip) {
    gap();
    const Row row;
    const bool pressed =
        button(ok, {.style = ButtonLook::Main, .enabled = enabled, .tooltip = tooltip});
    // Both results are kept until the end. If the function returned as soon as OK was pressed,
    // Cancel would be missing from that frame.
    const bool cancels = button("Cancel", {.cancels = true});
    // The message stands to the right of the buttons, so that the buttons don't move when it
    // appears.
    if (const invalid_input::InvalidInput* wrong = invalid_input::first_in_dialog())
        text(wrong->why, {.color = theme::refusal});
    if (cancels) return Answer::Cancel;
    // Cancel was tested first and works despite invalid input. OK asks `all_input_is_valid` only
    // after a press; if that fails, the answer is `None`, as if nothing had been pressed.
    return pressed && all_input_is_valid() ? Answer::Ok : Answer::None;
}

// --- choices -----------------------------------------------------------------

bool toggle(std::string_view label, bool& on, const ToggleLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const Pressable part = mark(label, on, look);
    // Changed before the drawing below, so the tick shows the new state in the same frame.
    if (part.pressed) on = !on;
    if (!part.visible) return part.pressed;
    // Has to match `side` in `mark`, which reserves this width and puts the label behind it.
    constexpr float side = 16;
    const bool enabled = is_enabled(look.enabled);
    // Rounded, so that the square begins on a whole pixel and its frame stays sharp.
    const ImVec2 corner{part.box.Min.x, std::round(part.box.GetCenter().y - side / 2)};
    const ImRect square(corner, {corner.x + side, corner.y + side});
    fill_box(square, on && enabled ? theme::accent_fill : theme::field, 3);
    draw_frame(square, part.hovered ? theme::muted : theme::border, 3);
    if (on) draw_tick(square.GetCenter(), enabled ? theme::text : theme::disabled);
    return part.pressed;
}

bool option(std::string_view label, bool chosen, const ToggleLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    // A chosen option has a role of its own, by which the keyboard handling can tell it from the
    // others.
    const Pressable part = mark(label, chosen, look, chosen ? KeyRole::RadioOn : KeyRole::Plain);
    if (!part.visible) return part.pressed;
    const bool enabled = is_enabled(look.enabled);
    const ImVec2 middle{part.box.Min.x + 8, std::round(part.box.GetCenter().y)};
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    // The caller updates `chosen` only after this returns. Counting the press here fills the
    // circle at once.
    const bool on = chosen || part.pressed;
    draw.AddCircleFilled(middle, 8,
                         ImGui::GetColorU32(on && enabled ? theme::accent_fill : theme::field));
    draw.AddCircle(middle, 7.5f, ImGui::GetColorU32(part.hovered ? theme::muted : theme::border));
    if (on)
        draw.AddCircleFilled(middle, 3,
                             ImGui::GetColorU32(enabled ? theme::text : theme::disabled));
    return part.pressed;
}

bool list_row(std::string_view label, bool chosen, const ListRowLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    constexpr float margin = 10;
    const bool enabled = is_enabled(look.enabled);
    const float width = text_extent(label).width + 2 * margin;
    // The row fills the width that is free, and its text sets only the width it asks for. For the
    // role, `opens` goes before `chosen`.
    const Pressable part(label, place_widget({width, theme::row_height, true}), enabled,
                         look.opens ? KeyRole::EnterOpens
                         : chosen   ? KeyRole::Chosen
                                    : KeyRole::Entry);
    note_widget(Widget::Button, label, "", rect_of(part.box), enabled);
    if (!part.visible) return part.pressed;
    // The accent of a chosen row stays while the pointer is over it.
    if (chosen || part.hovered) fill_box(part.box, chosen ? theme::accent_fill : theme::selected);
    const ImRect inside({part.box.Min.x + margin, part.box.Min.y},
                        {part.box.Max.x - margin, part.box.Max.y});
    const Rgba color = chosen ? theme::on_accent : theme::text;
    const bool whole = draw_text_in(inside, enabled ? color : theme::disabled, label);
    tooltip(look.tooltip.empty() && !whole ? label : look.tooltip);
    return part.pressed;
}

bool swatch(std::string_view label, std::optional<Rgba> color, const SwatchLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    // A swatch without a label is for show: it is disabled and leaves no note.
    const Pressable part(label, place_widget({look.side, look.side}), !label.empty());
    if (!label.empty()) note_widget(Widget::Button, label, "", rect_of(part.box));
    if (!part.visible) return part.pressed;
    // Without a colour, only an empty frame is drawn, which differs from a swatch of any colour.
    if (color) {
        draw_swatch(part.box, *color);
    } else {
        draw_frame(part.box, theme::muted, 2);
    }
    if (look.marked || part.hovered) draw_frame(part.box, theme::text, 2);
    tooltip(look.tooltip);
    return part.pressed;
}

// --- about the widget before it ------------------------------------------------

void tooltip(std::string_view shown) { tooltip_for(GImGui->LastItemData.Rect, shown); }

// Without the flag, Dear ImGui would report false for disabled widgets.
bool is_hovered() { return ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled); }

bool is_clicked(platform::Button button) {
    // Dear ImGui numbers the buttons 0 for left, 1 for right and 2 for middle.
    const int which = button == platform::Button::Left    ? 0
                      : button == platform::Button::Right ? 1
                                                          : 2;
    // Refers to the last item that was added, so it has to be called directly after its widget,
    // before another one is laid out.
    return ImGui::IsItemClicked(which) && may_be_clicked(GImGui->LastItemData.ID);
}

bool is_clicked_twice() {
    return is_hovered() && ImGui::IsMouseDoubleClicked(0) &&
           may_be_clicked(GImGui->LastItemData.ID);
}

bool is_reached() { return is_reached_by_keys(GImGui->LastItemData.ID); }

// Returns the modifiers noted last, not the state of the keyboard at the time of the call.
platform::Modifiers held_keys() { return *held; }
void note_held_keys(platform::Modifiers mods) { *held = mods; }

// --- for the frame -------------------------------------------------------------

void repaint_in(double seconds) { *repaint = std::min(*repaint, seconds); }

void begin_widgets(const WidgetKeys& keys) {
    *repaint = std::numeric_limits<double>::infinity();
    // Also resets the counts behind `widget_id`. If they went on from the last frame, a widget
    // would get another id in each frame, and a press would not be matched with its release.
    forget_widgets();
    forget_places();
    forget_lines();
    forget_fields();
    forget_images();
    let_click_close_popups();
    begin_keys(keys);
    forget_windows();
}

// Returns infinity if nothing called `repaint_in` since `begin_widgets`.
double end_widgets() {
    close_forgotten_popups();
    put_windows_in_order();
    return *repaint;
}

}  // namespace quv::ui
