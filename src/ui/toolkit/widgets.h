#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/window.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/theme.h"

// Texts, buttons and other widgets. One call lays out a widget and returns whether the user has
// pressed it: `if (button("OK")) …`. The label may be any text, such as the name of a layer: Dear
// ImGui never takes it for an id or a format. A label that is too long ends in "…", and a tooltip
// shows all of it.
//
// Fields are in fields.h, menus and drop-down lists in menus.h. layout.h has rows and forms, and
// windows.h has windows.
namespace quv::ui {

// --- texts -------------------------------------------------------------------

struct TextLook {
    TextSize size = TextSize::Body;
    Rgba color = theme::text;
    float wrap_width = 0;  // width at which the text wraps; 0: the available width
    bool whole = false;    // in a row that is too long, only other texts are shortened
};
/// Lays out a text. It wraps at the available width. In rows and table cells, it has only one line.
void text(std::string_view shown, const TextLook& look = {});
/// Lays out a text of any length. If it is higher than `highest` screen points, it scrolls.
void long_text(std::string_view shown, const TextLook& look = {}, float highest = 300);
/// Lays out an explanation, which is small and muted.
void muted_text(std::string_view shown);
/// Lays out a heading above a group of widgets.
void caption(std::string_view shown);
/// Lays out a value that the user can only read, with its label.
void read_only_value(std::string_view label, std::string_view value, std::string_view tooltip = {});
/// Returns the size of a text. Its lines wrap at the width `room`, or not at all if `room` is 0.
Size text_extent(std::string_view shown, TextSize size = TextSize::Body, float room = 0);

// --- buttons -----------------------------------------------------------------

struct ButtonLook {
    enum Style : std::uint8_t { Framed, Flat, Main } style = Framed;
    float width = 0;         // 0: as wide as the text needs
    bool fills = false;      // takes all the width that is available
    bool gives_way = false;  // becomes narrower in a row that is too long, as texts do
    float height = 0;        // 0: the usual height of widgets
    TextSize size = TextSize::Body;
    std::optional<Rgba> color = {};  // colour of the text
    std::optional<Rgba> fill = {};   // background of a button that has to stand out
    bool enabled = true;
    bool selected = false;        // looks pressed, such as for a choice that is on
    bool cancels = false;         // Escape presses the button
    std::string_view icon = {};   // shown in place of the text
    bool faint = false;           // shows the icon half transparent
    std::string_view shown = {};  // text in place of the label: "×" for "Close"
    std::string_view tooltip = {};
};
/// Lays out a button. Returns whether it was pressed. Enter also presses the main button of a
/// dialog.
bool button(std::string_view label, const ButtonLook& look = {});
/// Lays out a button that looks pressed while `on` is true. Returns whether it was pressed.
bool toggle_button(std::string_view label, bool on, const ButtonLook& look = {});
/// Lays out a small button without an outline. It shows an icon, or the text `look.shown` if `icon`
/// is empty. The label is its tooltip.
bool icon_button(std::string_view icon, std::string_view label, const ButtonLook& look = {});
/// Lays out an icon button for something that is on or off. If the icon looks the same in both
/// states, the caller sets `look.fill` while the state is on.
bool icon_toggle(std::string_view icon, std::string_view label, bool on,
                 const ButtonLook& look = {});
/// Lays out an icon that can't be pressed.
void icon(std::string_view key);

/// Which of the buttons "OK" and "Cancel" the user has pressed. Enter and Escape press them, too.
enum class Answer : std::uint8_t { None, Ok, Cancel };
Answer ok_cancel(std::string_view ok = "OK", bool enabled = true, std::string_view tooltip = {});

// --- choices -----------------------------------------------------------------

struct ToggleLook {
    bool enabled = true;
    std::string_view tooltip = {};
};
/// Lays out a check box. Returns whether it has changed.
bool toggle(std::string_view label, bool& on, const ToggleLook& look = {});
/// Lays out a radio button, which is filled if it is `chosen`. Returns whether it was pressed.
bool option(std::string_view label, bool chosen, const ToggleLook& look = {});
template <class Value>
bool option(std::string_view label, Value& value, Value mine, const ToggleLook& look = {}) {
    if (!option(label, value == mine, look)) return false;
    value = mine;
    return true;
}

struct ListRowLook {
    bool enabled = true;
    std::string_view tooltip = {};
    bool opens = false;  // Enter presses the row, not the main button of the dialog
};
/// Lays out a row of a list in a `ScrollArea`. Returns whether the row was pressed. An arrow key
/// that moves the focus to the row doesn't press it. Callers that want to choose the row in this
/// case, too, also call `is_reached`.
bool list_row(std::string_view label, bool chosen, const ListRowLook& look = {});

struct SwatchLook {
    float side = 14;
    bool marked = false;
    std::string_view tooltip = {};
};
/// Lays out a sample of a colour. A sample with a label can be pressed like a button. Returns
/// whether it was pressed.
bool swatch(std::string_view label, std::optional<Rgba> color, const SwatchLook& look = {});

// --- about the widget before it ------------------------------------------------

/// Gives the widget that was laid out last a tooltip, even if the widget is disabled.
void tooltip(std::string_view shown);
bool is_hovered();
bool is_clicked(platform::Button button);
bool is_clicked_twice();
/// Whether Tab or an arrow key has moved the focus to the widget that was laid out last.
bool is_reached();

/// Returns which of Ctrl, Shift and Alt are held now.
platform::Modifiers held_keys();

// --- for the frame -------------------------------------------------------------

/// Requests another frame after at most this many seconds. Called if something will change by then,
/// for example because a tooltip opens.
void repaint_in(double seconds);

/// Notes that the user has clicked, typed or moved the pointer. Called for every input event,
/// whichever part of the program uses it. A click or a key hides tooltips until the pointer moves.
void note_user_input(const platform::Event& event);

void begin_widgets(const WidgetKeys& keys);
/// Ends the widgets of a frame. Returns after how many seconds another frame is requested, or
/// infinity.
double end_widgets();
/// Whether this frame has laid out something new, whose size was only guessed. Such a frame is not
/// drawn. The next frame has the right size.
bool is_still_settling();

}  // namespace quv::ui
