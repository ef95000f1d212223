#pragma once

#include <cstdint>
#include <string>

// The keyboard in dialogs and menus: Tab moves a visible focus from widget to
// widget, Enter and Space press what has it.
namespace quv::ui {

/// Keys of one frame that neither a field nor the command line has taken.
struct WidgetKeys {
    int tab = 0;              // steps forwards
    int down = 0, right = 0;  // steps in a menu; in a dialog `down` leads through its list
    bool enter = false, space = false, escape = false;
    std::string letters = {};  // typed in an open list: they lead to the next row that begins so
};

/// What keys do to a widget even before the focus has reached it.
enum class KeyRole : std::uint8_t {
    Plain,
    Main,     // Enter presses it
    Cancel,   // Escape presses it
    Close,    // both do: there is nothing else to answer
    Field,    // opens when the focus comes
    Row,      // of a menu or of a list
    Opener,   // a row with a menu of its own beside it
    MainRow,  // Enter presses it, and the arrows begin there
    Entry,    // of a list in which one is chosen: Enter is for the main button
    Chosen,   // the one from which the arrows go on
    Way,      // among such entries one that Enter opens, as a folder among files
    Picked,   // an option that is on already: Enter is for the main button, too
    List,     // closed: Down opens it
    Title,    // of a column, above a list
};

/// Several dialogs may be open: whether Escape belongs to the one that is laid
/// out now.
void let_escape_close(bool this_dialog);

/// Tab in a field: the next one opens once this one has given back its text.
void go_on_after_field(int steps);

/// Until the pointer is used again. A menu that opens beside a widget shows it at once.
bool key_focus_is_shown();

// Beside dialogs and menus the keyboard belongs to the command line, until somebody enters one of
// the windows that stand beside the drawing.

/// The window that is laid out now is one of those, and `opened` when somebody has just asked for
/// it. Escape closes it, also from beside it as long as nobody has clicked.
void offer_keys(bool opened);
/// What the window that is laid out now shows belongs to such a window, so Tab leads on into it.
void share_keys_of(std::uint32_t window);
/// The one that was opened last gets the keys; false when there is none.
bool enter_panel();
void leave_panel();
/// Until the pointer is used again.
bool keys_are_in_panel();

/// The menu or window that is laid out now is a list of choices, to whose rows letters lead.
void mark_as_list();
bool list_is_open();
/// What is typed now goes on with the beginning of a row.
bool letters_go_on();

void begin_keys(const WidgetKeys& keys);  // a new frame

}  // namespace quv::ui
