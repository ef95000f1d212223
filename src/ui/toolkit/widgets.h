#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/window.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/theme.h"

// Texts, buttons and other widgets. A widget is laid out and asked in one line: `if (button("OK"))
// …`. Its label may be any text, such as the name of a layer: Dear ImGui never takes it for an id
// or a format. A label that is too long ends in "…", and a tooltip shows all of it.
//
// Fields are in fields.h, menus and drop-down lists in menus.h. layout.h has rows and forms, and
// windows.h has windows.
namespace quv::ui {

// --- texts -------------------------------------------------------------------

struct TextLook {
    TextSize size = TextSize::Body;
    Rgba color = theme::text;
    float wrap_width = 0;  // width at which the text wraps; 0: that of its place
    bool whole = false;    // stays whole in a row that is too long, where other texts are cut
};
/// Lays out a text. It wraps where its place ends, but has only one line in rows and cells.
void text(std::string_view shown, const TextLook& look = {});
/// Lays out a text of any length. If it is higher than `highest` points, it scrolls.
void long_text(std::string_view shown, const TextLook& look = {}, float highest = 300);
/// Lays out an explanation, which is small and muted.
void note(std::string_view shown);
/// Lays out a heading above the widgets that belong together.
void caption(std::string_view shown);
/// Lays out a value that the user can only read, with its label.
void reading(std::string_view label, std::string_view value, std::string_view tooltip = {});
/// Returns the size of a text. Its lines wrap at the width `room`; a room of 0 has no limit.
Size text_extent(std::string_view shown, TextSize size = TextSize::Body, float room = 0);

// --- buttons -----------------------------------------------------------------

struct ButtonLook {
    enum Style : std::uint8_t { Framed, Flat, Main } style = Framed;
    float width = 0;         // 0: as wide as the text needs
    bool fills = false;      // as wide as its place
    bool gives_way = false;  // becomes narrower in a row that is too long, as texts do
    float height = 0;        // 0: the usual height of widgets
    TextSize size = TextSize::Body;
    std::optional<Rgba> color = {};  // colour of the text
    std::optional<Rgba> fill = {};   // background of a button that has to stand out
    bool enabled = true;
    bool selected = false;        // stays filled, as if it were held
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
/// Lays out an icon button for something that is on or off. If the icon doesn't show which, the
/// caller gives the button a `look.fill` while it is on.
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
/// Lays out a row of a list in a `ScrollArea`. Returns whether it was pressed. The arrow keys don't
/// press a row, so callers that let them choose also ask `is_reached`.
bool list_row(std::string_view label, bool chosen, const ListRowLook& look = {});

struct SwatchLook {
    float side = 14;
    bool marked = false;
    std::string_view tooltip = {};
};
/// Lays out a sample of a colour. Returns whether it was pressed, which only a sample with a label
/// can be.
bool swatch(std::string_view label, std::optional<Rgba> color, const SwatchLook& look = {});

// --- about the widget before it ------------------------------------------------

/// Gives the widget that was laid out last a tooltip, even if the widget is disabled.
void tooltip(std::string_view shown);
bool is_hovered();
bool is_clicked(platform::Button button);
bool is_clicked_twice();
/// Whether Tab or an arrow key has moved the focus to the last widget in this frame.
bool is_reached();

/// Returns which of Ctrl, Shift and Alt are held now.
platform::Modifiers held_keys();

// --- for the frame -------------------------------------------------------------

/// Requests another frame after so many seconds at the latest, for something that changes with
/// time.
void repaint_in(double seconds);

/// Notes what the user does, whichever part of the program uses the event. A click or a key hides
/// tooltips until the pointer moves.
void note_user_input(const platform::Event& event);

void begin_widgets(const WidgetKeys& keys);
/// Ends the widgets of a frame. Returns after how many seconds another frame is requested, or
/// infinity.
double end_widgets();
/// Whether something has appeared whose size was only guessed. Such a frame is not drawn: the next
/// one knows the right size.
bool is_still_settling();

}  // namespace quv::ui
