#include "ui/toolkit/fields.h"

#include <imgui.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/input/shortcuts.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/chosen_lengths.h"
#include "ui/toolkit/clicks.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/invalid_input.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/typing.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// Lets the user type into a field, although a field is only a function call.
//
// The problem: each frame calls `field("Name", name)` anew, and nothing is left of the field
// between two frames. So the typed text has to be kept elsewhere. It can't go into `name` at once,
// since Escape may still drop it. But when the user types a name and clicks "OK", `name` must have
// the new text before the button reacts, even if the button is laid out before the field.
//
// The field in which the user types is called the open field. Only one field is open at a time.
//
// 1. A click, the keyboard focus or a typed character opens a field. `begin_typing` copies the text
//    of the field to `Fields::typing`. If another field is still open, the new field waits until
//    the typing there has ended.
// 2. For each input event, `for_field` returns what the event means for the open field. Some
//    events, such as typed characters, change the text of the field. They go to `hear_in_field`.
//    When the field is laid out, `take_typed` applies them to the copy.
// 3. Some other events, such as a click elsewhere, end the typing in the field. Such an event is
//    held back for one frame. In this frame, `take_typed` writes the copy back to `name`, and
//    `field` returns true. The event has its effect in the next frame.
//
// Example: `name` is "Plan".
// - Tab leads into the field. The copy is "Plan", too, and all of it is selected.
// - The user types "A1". The copy is "A1", and `name` is still "Plan".
// - The user clicks "OK". In the next frame, `name` becomes "A1" and `field` returns true. One
//   frame later, the click reaches `button("OK")`.
//
// A number is typed as a text, which is read when the typing ends. If the text is not a number, the
// field goes on showing it, and `invalid_input::note` stores it.
namespace quv::ui {
namespace {

/// The number that the user drags with the mouse. `start` is its value before the drag, and `from`
/// is the x coordinate at which the drag began.
struct Drag {
    ImGuiID id = 0;
    double start = 0;
    float from = 0;
    bool moved = false;
    bool laid_out = true;  // the field was laid out in this frame
};

struct Fields {
    Typing typing;
    Typing ended;  // the field in which Enter has ended the typing in this frame
    /// The field that opens next, as soon as the typing in the present field has ended. 0 if there
    /// is none.
    ImGuiID waiting = 0;
    /// Whether the field that opens next (`waiting`) was laid out in this frame. If not, the field
    /// no longer exists.
    bool still_waits = false;
    /// Characters that the user has typed while no field was open. In the next frame, they are in
    /// `free_letters`, and a search field may open and take them.
    std::vector<platform::Event> heard_letters, free_letters;

    Drag drag;
    bool drops_drag = false;
    EditRun run;
    std::string before;  // text of the open field before the user began to type
};
PerToolkit<Fields> fields;

float text_margin() { return in_table() ? 2 : 8; }

void draw_hint(const ImRect& box, std::string_view hint) {
    const float height = std::min(box.GetHeight(), theme::row_height);
    draw_text_in({{box.Min.x + text_margin(), box.Min.y}, {box.Max.x - 4, box.Min.y + height}},
                 theme::muted, hint);
}

/// Opens a field for typing, and selects its text. In a field of several lines, nothing is
/// selected, and the caret stands at the end of the text.
void begin_typing(ImGuiID widget, const std::string& text, const FieldLook& look) {
    Typing& typing = fields->typing;
    typing = {.widget = widget,
              .text = text,
              .start = text,
              .has_lines = look.lines > 1,
              .for_number = look.for_number};
    if (!typing.has_lines) typing.edit.select_all();
    take_key_focus(widget, true);
    fields->waiting = 0;
    fields->run = EditRun();
    fields->before = text;
}

void open_by_keys(ImGuiID widget, const std::string& text, const FieldLook& look) {
    if (look.take_focus) fields->waiting = widget;
    if (look.takes_unclaimed_typing && !fields->typing.widget && !fields->waiting &&
        !fields->free_letters.empty() && in_top_modal() && !menu_is_open()) {
        begin_typing(widget, text, look);
        fields->typing.edit.go_to(text.size());
        fields->typing.events = std::exchange(fields->free_letters, {});
    }
    if (fields->waiting != widget) return;
    const bool is_open = fields->typing.widget == widget && !fields->typing.ends;
    if (is_open) fields->waiting = 0;  // the field is open, so it no longer waits to be opened
    fields->still_waits = !is_open;
    if (!fields->typing.widget) begin_typing(widget, text, look);
}

/// Opens the field if the user clicks it. Returns whether the user is selecting text in the field
/// with the mouse.
bool use_mouse(ImGuiID widget, const ImRect& box, const std::string& text, const FieldLook& look) {
    Typing& typing = fields->typing;
    bool hovered = false, held = false;
    const bool pressed =
        ImGui::ButtonBehavior(box, widget, &hovered, &held, ImGuiButtonFlags_PressedOnClick);
    if (hovered || held) ImGui::SetMouseCursor(ImGuiMouseCursor_TextInput);
    if (pressed && typing.widget && typing.widget != widget) {
        fields->waiting = widget;  // opens this field when the typing in another field has ended
        fields->still_waits = true;
        end_field(false);
    }
    if (pressed && !typing.widget) {
        begin_typing(widget, text, look);
        typing.takes_whole = look.selects_all;
    }
    if (!held) typing.takes_whole = false;
    return held && typing.widget == widget && !typing.takes_whole;
}

void draw_field(const ImRect& box, bool is_open) {
    // In a table, only an open field or the one under the pointer looks like a field.
    const bool flat = in_table() && !is_open && !ImGui::IsMouseHoveringRect(box.Min, box.Max);
    if (!flat) fill_box(box, theme::field);
    if (!flat) draw_frame(box, is_open ? theme::accent : theme::border);
}

void line_of_field(ImGuiID widget, const ImRect& box, std::string& text, const FieldLook& look,
                   bool enabled) {
    Typing& typing = fields->typing;
    const bool selects = enabled && use_mouse(widget, box, text, look);
    const bool is_open = typing.widget == widget;
    draw_field(box, is_open);
    TextEdit closed;
    closed.go_to(0);
    std::size_t first = 0;
    const std::string& shown = is_open ? typing.text : text;
    show_typed_line(
        {box.Min.x + text_margin(), box.Min.y, box.Max.x - 4, box.Max.y}, shown,
        is_open ? typing.edit : closed, is_open ? typing.first : first,
        {.color = enabled ? theme::text : theme::disabled, .has_keys = is_open, .held = selects});
}

constexpr float scroll_bar = 12;

float room_for_lines(const ImRect& box) { return box.GetWidth() - text_margin() - scroll_bar; }

void lines_of_field(ImGuiID widget, const ImRect& box, std::string& text, const FieldLook& look,
                    bool enabled) {
    Typing& typing = fields->typing;
    constexpr float above = 5;
    draw_field(box, typing.widget == widget);
    ImGui::SetCursorScreenPos({box.Min.x + text_margin(), box.Min.y + above});
    ImGui::BeginChild(widget, {box.GetWidth() - text_margin() - 1, box.GetHeight() - 2 * above},
                      false, ImGuiWindowFlags_NoMove);
    const bool selects =
        enabled && use_mouse(widget, ImGui::GetCurrentWindow()->InnerClipRect, text, look);
    const bool is_open = typing.widget == widget;
    TextEdit closed;
    LineMoves still{.follows_caret = false};
    show_typed_lines(
        wrapped(widget, is_open ? typing.text : text, room_for_lines(box)),
        is_open ? typing.edit : closed, is_open ? typing.moves : still,
        {.color = enabled ? theme::text : theme::disabled, .has_keys = is_open, .held = selects});
    ImGui::EndChild();
}

/// Puts the text of a list row into the open field, and selects it, so that typing replaces it.
/// Called when the arrow keys move through a list beside the field.
void show_choice(Typing& typing, const std::string& text) {
    if (typing.text == text) return;
    typing.text = typing.start = text;
    typing.edit.begin_anew();
    typing.edit.select_all();
}

/// Applies the input of this frame to the field in which the user types. Closes the field if the
/// input ends the typing. Returns whether `text` has changed.
bool take_typed(const ImRect& box, std::string& text, const FieldLook& look) {
    Typing& typing = fields->typing;
    const bool had_typed = typing.has_typed;
    bool typed = type(typing, room_for_lines(box));
    if (look.for_several) typed |= typing.has_typed && !had_typed;
    // The arrow keys may have moved the focus from the field to a row of a list beside it. Typing
    // moves the focus back to the field.
    if (typed) take_key_focus(typing.widget, true);
    const bool counts = typing.text != typing.start || (look.for_several && typing.has_typed);
    const bool done = typing.ends && !typing.drops && counts;
    const bool changed = look.returns_each_change ? typed : done;
    if (changed) text = typing.text;
    if (typing.ends) {
        if (typing.by_enter) fields->ended = std::move(typing);
        typing = {};
    }
    return changed;
}

/// Lays out a text field in the rectangle `box`. Returns whether `text` has changed.
bool edit_text(ImGuiID widget, const ImRect& box, std::string& text, const FieldLook& look) {
    Typing& typing = fields->typing;
    const bool enabled = is_enabled(look.enabled);
    bool changed = false;
    if (enabled) open_by_keys(widget, text, look);
    if (typing.widget == widget) {
        if (look.returns_each_change && keys_lead_beside(widget)) show_choice(typing, text);
        changed = take_typed(box, text, look);
    }
    ImGui::ItemSize(box.GetSize());
    if (ImGui::ItemAdd(box, widget)) {
        look.lines > 1 ? lines_of_field(widget, box, text, look, enabled)
                       : line_of_field(widget, box, text, look, enabled);
        if ((typing.widget == widget ? typing.text : text).empty()) draw_hint(box, look.hint);
    }
    if (typing.widget == widget) {
        typing.box = box;
        typing.laid_out = true;
        typing.in_dialog = in_top_modal() && !in_table();
        typing.beside_list = typing.in_dialog || (keys_are_in_panel() && !in_table());
    }
    return changed;
}

double rounded(double value, int decimals) {
    const double unit = std::pow(10.0, decimals);
    const double scaled = value * unit;
    return std::abs(scaled) < 1e15 ? std::round(scaled) / unit : value;
}

/// Returns the text that a field shows for a number. A number that would be rounded to 0 gets more
/// decimals than usual, up to 9.
std::string text_of(double value, const NumberLook& look) {
    if (std::isnan(value)) return {};
    if (look.length && !look.length->are_numbers()) return look.length->text(value);
    constexpr int most_decimals = 9;
    int decimals = look.decimals;
    while (decimals > 0 && decimals < most_decimals && rounded(value, decimals) == 0) ++decimals;
    return format_shortest(rounded(value, decimals)) + std::string(look.unit);
}

std::optional<double> read(std::string_view text, const NumberLook& look) {
    const std::string_view unit = trim(look.unit);
    text = trim(text);
    if (text.ends_with(unit)) text.remove_suffix(unit.size());
    const auto typed = look.length ? look.length->read(text) : parse_number(trim(text));
    if (!typed || (look.above_zero && *typed <= 0)) return {};
    return std::clamp(*typed, look.least, look.most);
}

std::string why_refused(std::string_view text, const NumberLook& look) {
    if (read(text, {.unit = look.unit, .length = look.length}))
        return message("\"{}\" is not above 0.", text);
    const bool has_comma = text.find(',') != text.npos;
    return message("\"{}\" is not a number.{}", text,
                   has_comma ? " Decimals follow a point, as in 2.5." : "");
}

/// Lets the user type a number, and writes it to `value` when the typing ends. Returns true after
/// typing in a field that stands for several objects: this counts as a change even if `value` is
/// the same as before.
bool type_number(ImGuiID id, const ImRect& box, std::string text, double& value,
                 const NumberLook& look, bool opens) {
    const Typing& typing = fields->typing;
    const bool dropped = typing.widget == id && typing.ends && typing.drops;
    const bool typed = edit_text(id, box, text,
                                 {.hint = look.hint,
                                  .enabled = look.enabled,
                                  .take_focus = opens,
                                  .selects_all = true,
                                  .for_several = look.for_several,
                                  .for_number = true});
    if (typed || dropped) invalid_input::forget(id);
    if (!typed) return false;
    const auto number = read(text, look);
    if (!number) {
        invalid_input::note({id, text, value, why_refused(text, look)});
        return false;
    }
    value = *number;
    return look.for_several;
}

/// Changes a number while the user drags it with the mouse. Returns true if the user has clicked
/// the number without dragging it. The caller then opens the field for typing.
bool drag_number(ImGuiID id, const ImRect& box, double& value, const NumberLook& look) {
    constexpr float slack = 3;
    const ImGuiIO& io = ImGui::GetIO();
    Drag& drag = fields->drag;
    const bool was_dragged = drag.id == id;
    bool hovered = false, held = false;
    const bool pressed = ImGui::ButtonBehavior(box, id, &hovered, &held);
    if (was_dragged && std::exchange(fields->drops_drag, false)) {
        value = std::exchange(drag, {}).start;
        return false;
    }
    if (hovered || held) ImGui::SetMouseCursor(ImGuiMouseCursor_ResizeEW);
    if (held && !was_dragged) {
        drag = {.id = id, .start = value, .from = io.MousePos.x};
        fields->drops_drag = false;
        take_key_focus(id, true);
        fields->run = EditRun();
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
    if (look.unless_empty.empty() || !trim(text).empty()) {
        invalid_input::forget(id);
    } else {
        if (!invalid_input::in(id, 0))
            invalid_input::note({id, text, 0, std::string(look.unless_empty)});
        draw_frame(box, theme::refusal);
    }
    note_widget(Widget::Field, label, fields->typing.widget == id ? fields->typing.text : text,
                rect_of(box), enabled);
    tooltip_for(box, look.tooltip);
    return changed;
}

bool number(std::string_view label, double& value, const NumberLook& look) {
    if (ImGui::GetCurrentWindow()->SkipItems) return false;
    const Typing& typing = fields->typing;
    const bool enabled = is_enabled(look.enabled);
    const ImRect box = place_field(
        label, {look.width > 0 ? look.width : 70, widget_height(), look.width <= 0}, enabled);
    const ImGuiID id = widget_id(label);
    const double before = value;
    bool opens = look.take_focus || (enabled && key_stop(id, box, KeyRole::Field).reached);
    // Old drawings may contain a size of 0, with which nothing is drawn. A dialog shows this number
    // as invalid from the start.
    if (look.above_zero && value <= 0 && in_top_modal() && !invalid_input::in(id, value)) {
        const std::string none = text_of(value, look);
        invalid_input::note({id, none, value, why_refused(none, look)});
    }
    const invalid_input::InvalidInput* wrong = invalid_input::in(id, value);
    const bool is_handle =
        (look.drag != 0 || look.scale) && typing.widget != id && !opens && !wrong;
    if (is_handle) {
        ImGui::ItemSize(box.GetSize());
        if (ImGui::ItemAdd(box, id)) {
            opens = enabled && drag_number(id, box, value, look);
            draw_number(box, value, enabled, look);
        }
    }
    const bool entered =
        (!is_handle || opens) &&
        type_number(id, box, wrong ? wrong->text : text_of(value, look), value, look, opens);
    wrong = invalid_input::in(id, value);
    if (wrong) draw_frame(box, theme::refusal);
    const std::string shown = wrong ? wrong->text : text_of(value, look);
    note_widget(Widget::Field, label, typing.widget == id ? typing.text : shown, rect_of(box),
                enabled);
    tooltip_for(box, wrong ? std::string_view(wrong->why) : look.tooltip);
    return entered || (value != before && !(std::isnan(value) && std::isnan(before)));
}

bool number(std::string_view label, int& value, const NumberLook& look) {
    NumberLook whole = look;
    whole.decimals = 0;
    double now = value;
    if (!number(label, now, whole)) return false;
    return std::exchange(value, saturate<int>(std::round(now))) != value;
}

bool all_input_is_valid() {
    const invalid_input::InvalidInput* wrong = invalid_input::first_in_dialog();
    if (!wrong) return true;
    fields->waiting = wrong->field;
    fields->still_waits = true;
    return false;
}

EditRun run_of_changes() { return fields->run; }
std::string_view text_before_typing() { return fields->before; }

bool ended_by_enter() {
    return fields->ended.widget && fields->ended.widget == GImGui->LastItemData.ID;
}

void go_on_typing() {
    if (!fields->ended.widget) return;
    Typing& typing = fields->typing;
    typing = std::exchange(fields->ended, {});
    typing.ends = typing.by_enter = false;
    typing.laid_out = true;
}

// --- for the frame ---------------------------------------------------------------

namespace {

ForField for_open_field(const platform::KeyPress& press) {
    using platform::Key;
    const Typing& typing = fields->typing;
    if (press.key == Key::Escape) return ForField::No;
    // In a dialog, the shortcuts of the whole program do nothing, so they don't end the typing in a
    // field.
    if (!typing.in_dialog && shortcuts::act_beside_field(press)) return ForField::Ends;
    if (press.key == Key::Tab && !press.mods.ctrl) return ForField::Ends;
    const bool goes_up_or_down = press.key == Key::Up || press.key == Key::Down ||
                                 press.key == Key::PageUp || press.key == Key::PageDown;
    if (goes_up_or_down && typing.beside_list && !typing.has_lines) return ForField::Leads;
    if (press.key != Key::Enter) return ForField::Types;
    if (typing.has_lines && !press.mods.ctrl) return ForField::Types;
    const bool goes_on = typing.in_dialog || keys_lead_beside(typing.widget);
    return goes_on ? ForField::Ends : ForField::EndsOnly;
}

}  // namespace

ForField for_field(const platform::Event& event) {
    using namespace platform;
    const auto* press = std::get_if<KeyPress>(&event);
    if (fields->drag.id && press && shortcuts::act_beside_field(*press)) return ForField::Ends;
    if (!fields->typing.widget) return ForField::No;
    if (press) return for_open_field(*press);
    if (std::holds_alternative<Typed>(event)) return ForField::Types;
    if (const auto* button = std::get_if<PointerButton>(&event)) {
        const bool inside = fields->typing.box.Contains(ImGui::GetIO().MousePos);
        if (inside || !button->down) return ForField::Types;
        return press_does_nothing(button->button) ? ForField::No : ForField::Ends;
    }
    const bool may_change_all = std::holds_alternative<FilesDropped>(event) ||
                                std::holds_alternative<CloseRequest>(event) ||
                                std::holds_alternative<EndRequest>(event);
    return may_change_all ? ForField::Ends : ForField::No;
}

bool field_is_open() { return fields->typing.widget || fields->drag.id; }

bool drag_is_dropped() { return fields->drag.id && fields->drops_drag; }

bool field_is_open_in(const ImRect& box) {
    return fields->typing.widget && box.Contains(fields->typing.box.Min);
}

void note_enter() { fields->typing.by_enter = true; }

void end_field(bool drop) {
    fields->typing.ends = true;
    fields->typing.drops = drop;
    if (!fields->drag.id) return;
    fields->drops_drag = drop;
    ImGui::ClearActiveID();
}

void drop_held() {
    fields->drops_drag = fields->drag.id != 0;
    ImGui::ClearActiveID();
}

void hear_in_field(const platform::Event& event) {
    if (fields->typing.widget) {
        fields->typing.events.push_back(event);
    } else if (std::holds_alternative<platform::Typed>(event)) {
        fields->heard_letters.push_back(event);
    }
}

void forget_fields() {
    Typing& typing = fields->typing;
    if (typing.widget && !std::exchange(typing.laid_out, false)) typing = {};
    if (fields->drag.id && !std::exchange(fields->drag.laid_out, false)) fields->drag = {};
    if (!std::exchange(fields->still_waits, false)) fields->waiting = 0;
    fields->free_letters = std::exchange(fields->heard_letters, {});
    invalid_input::begin_frame();
    fields->ended = {};
    forget_wrapped_texts();
}

}  // namespace quv::ui
