#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/window.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/theme.h"

// The interface says what it means in one line: `if (button("OK")) …`. Labels
// may be any text, names from drawings too: they are never ids or formats of the
// toolkit. Where a name is too long it ends in "…", and its tooltip shows it whole.
//
// Fields are in fields.h, menus and lists to choose from in menus.h, how widgets
// stand in layout.h, the windows around them in windows.h.
namespace quv::ui {

// --- texts -------------------------------------------------------------------

struct TextLook {
    TextSize size = TextSize::Body;
    Rgba color = theme::text;
    float wrap_width = 0;  // 0: as wide as its place
    bool whole = false;    // others give way first where a row is too long
};
/// Goes on in another line where its place ends; in rows and cells it has one line.
void text(std::string_view shown, const TextLook& look = {});
/// A text that comes from elsewhere and may be of any length: it scrolls where it is higher.
void long_text(std::string_view shown, const TextLook& look = {}, float highest = 300);
/// What explains others: small and muted.
void note(std::string_view shown);
/// Above the widgets that belong together.
void caption(std::string_view shown);
/// A value that can only be read, with its label.
void reading(std::string_view label, std::string_view value, std::string_view tooltip = {});
/// How large it is, in lines that end where the room does; a room of 0 has no end.
Size text_extent(std::string_view shown, TextSize size = TextSize::Body, float room = 0);

// --- buttons -----------------------------------------------------------------

struct ButtonLook {
    enum Style : std::uint8_t { Framed, Flat, Main } style = Framed;
    float width = 0;         // 0: as wide as the text needs
    bool fills = false;      // as wide as its place
    bool gives_way = false;  // cut first where a row is too long, as texts are
    float height = 0;        // 0: that of the others
    TextSize size = TextSize::Body;
    std::optional<Rgba> color = {};  // of the text
    std::optional<Rgba> fill = {};   // of one that is to be seen
    bool enabled = true;
    bool selected = false;        // stays filled
    bool cancels = false;         // Escape presses it
    std::string_view icon = {};   // in place of the text
    bool faint = false;           // the icon, as that of an open padlock beside closed ones
    std::string_view shown = {};  // when it is not the label: "×" for "Close"
    std::string_view tooltip = {};
};
/// The main button of a dialog is also pressed by Enter.
bool button(std::string_view label, const ButtonLook& look = {});
/// A button that stays down while `on`.
bool toggle_button(std::string_view label, bool on, const ButtonLook& look = {});
/// A small one without a frame, whose label is its tooltip. Without an icon it shows the
/// sign `look.shown`.
bool icon_button(std::string_view icon, std::string_view label, const ButtonLook& look = {});
/// The same for what is on or off. Where its icon doesn't tell which, it is filled.
bool icon_toggle(std::string_view icon, std::string_view label, bool on,
                 const ButtonLook& look = {});
/// A picture that only shows.
void icon(std::string_view key);

/// "OK" and "Cancel", which Enter and Escape press.
enum class Answer : std::uint8_t { None, Ok, Cancel };
Answer ok_cancel(std::string_view ok = "OK", bool enabled = true, std::string_view tooltip = {});

// --- choices -----------------------------------------------------------------

struct ToggleLook {
    bool enabled = true;
    std::string_view tooltip = {};
};
/// A check box; whether it has changed.
bool toggle(std::string_view label, bool& on, const ToggleLook& look = {});
/// One of several that exclude each other; whether it was pressed.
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
    bool opens = false;  // Enter is for the row, and not for the main button
};
/// A row of a list in a ScrollArea; whether it was pressed. The arrows choose, too: `is_reached`.
bool list_row(std::string_view label, bool chosen, const ListRowLook& look = {});

struct SwatchLook {
    float side = 14;
    bool marked = false;
    std::string_view tooltip = {};
};
/// A colour, which with a label can be pressed; without one it is only shown.
bool swatch(std::string_view label, std::optional<Rgba> color, const SwatchLook& look = {});

// --- about the widget before it ------------------------------------------------

/// Also where it can't be used.
void tooltip(std::string_view shown);
bool is_hovered();
bool is_clicked(platform::Button button);
bool is_clicked_twice();
/// Tab or an arrow has led to it in this frame.
bool is_reached();

/// Ctrl, Shift and Alt as they are held now.
platform::Modifiers held_keys();

// --- for the frame -------------------------------------------------------------

/// Asks for another frame after so many seconds at the latest, for something
/// that appears with time.
void repaint_in(double seconds);

/// What a person does, whoever takes it. A click or a key ends tooltips until the pointer
/// moves, and what opens only if nothing else has followed.
void note_user_input(const platform::Event& event);

void begin_widgets(const WidgetKeys& keys);
/// The soonest wish for another frame; infinite without one.
double end_widgets();
/// Something has appeared with guessed sizes: the next frame is the one to show.
bool is_still_settling();

}  // namespace quv::ui
