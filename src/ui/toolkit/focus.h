#pragma once

#include <cstdint>
#include <string>

// Moves a keyboard focus through dialogs and menus: Tab leads from widget to widget, arrow keys
// lead from row to row, and Enter or Space press the widget that has the focus.
namespace quv::ui {

/// The keys of one frame that are for widgets: neither an open field nor the command line uses
/// them.
struct WidgetKeys {
    int tab = 0;  // steps of Tab; negative for Shift+Tab
    /// Steps of the arrow keys; negative for Up and Left. `down` leads through a menu or through
    /// the list of a dialog, `right` only through a menu.
    int down = 0, right = 0;
    bool enter = false, space = false, escape = false;
    std::string letters = {};  // typed in an open list, to find the row that begins with them
};

/// The role of a widget for the keyboard: which keys press the widget, and which keys can give it
/// the focus.
enum class KeyRole : std::uint8_t {
    Plain,
    Main,        // a dialog's main button: Enter presses it unless the focused widget takes Enter
    Cancel,      // a "Cancel" button: Escape presses it
    Close,       // the only button of a dialog: both Enter and Escape press it
    Field,       // a field, which opens when the focus arrives
    Row,         // a row of a menu or of a table
    Opener,      // a menu row with a submenu, which the right arrow key opens
    MainRow,     // the chosen row of a table: arrow keys start at this row, and Enter presses it
    Entry,       // a row of a list from which the user chooses one; Enter presses the main button
    Chosen,      // the chosen `Entry` of a list: arrow keys start at this row
    EnterOpens,  // a list row that Enter opens, such as a folder among files
    RadioOn,     // a radio button that is on; Enter presses the main button
    List,        // a closed drop-down list: Down opens it
    Title,       // the title of a table column; arrow keys skip it
};

/// Sets whether Escape presses the "Cancel" button of the dialog that is laid out next. Of several
/// open dialogs, only one answers Escape.
void let_escape_close(bool this_dialog);

/// Moves the focus by `steps` widgets as soon as the open field has returned its text. Called when
/// the user presses Tab in a field.
void go_on_after_field(int steps);

/// Whether the focused widget has a visible outline. Tab and the arrow keys show the outline, and a
/// click hides it.
bool key_focus_is_shown();

// Outside of dialogs and menus the keyboard belongs to the command line, unless the user has
// entered a key panel. A key panel is a window beside the drawing, such as the palette or the layer
// manager. Tab enters it from an empty command line, and keys then act as in a dialog.

/// Makes the window that is being laid out a key panel: a window beside the drawing that gets the
/// keyboard when the user presses Tab in the empty command line. If several key panels are open,
/// Tab enters the one that was opened last. `opened` is true in the first frame after the user has
/// opened the window.
///
/// Escape closes the key panel that has the keyboard. If the command line has the keyboard, Escape
/// closes the key panels that the user has opened since the last mouse click. After a click, for
/// example in the drawing, a key panel stays open.
void make_key_panel(bool opened);
/// Lets the window that is being laid out share the keyboard focus of another window, so that Tab
/// leads from that window into this one. The title strip of the palette does so.
void share_keys_of(std::uint32_t window);
/// Gives the keyboard to the key panel that was opened last. A key panel is a window beside the
/// drawing, such as the palette. Returns false if no key panel is open.
bool enter_key_panel();
void leave_key_panel();
/// Whether the keyboard belongs to a key panel, which is a window beside the drawing, such as the
/// palette. A mouse click anywhere gives the keyboard back to the command line.
bool keys_are_in_panel();

/// Marks the menu or window that is being laid out as a list of choices: typed letters lead to its
/// rows.
void mark_as_list();
bool list_is_open();
/// Whether a letter typed now continues the name of a row, such as "a" soon after "L" for "Layer".
/// After a pause of a second, a letter begins another name.
bool letters_go_on();

/// Begins a frame, and lets the keys move the focus or press the focused widget. The keys act on
/// the widgets of the last frame.
void begin_keys(const WidgetKeys& keys);

}  // namespace quv::ui
