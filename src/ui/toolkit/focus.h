#pragma once

#include <cstdint>
#include <string>

// Moves a keyboard focus through dialogs and menus: Tab leads from widget to widget, arrow keys
// lead from row to row, and Enter or Space press the widget that has the focus.
namespace quv::ui {

/// The keys that were pressed in one frame and are meant for widgets: not for an open field, and
/// not for the command line.
struct WidgetKeys {
    int tab = 0;  // how often Tab was pressed; negative for Shift+Tab
    /// By how many rows (`down`) and columns (`right`) the arrow keys move the focus. Negative for
    /// up and left. Only menus have columns.
    int down = 0, right = 0;
    bool enter = false, space = false, escape = false;
    std::string letters = {};  // typed in an open list, to find the row that begins with them
};

/// The role of a widget for the keyboard: which keys press the widget, and which keys can give it
/// the focus.
enum class KeyRole : std::uint8_t {
    Plain,
    Main,        // a dialog's default button: Enter presses it unless the focused widget uses Enter
    Cancel,      // a "Cancel" button: Escape presses it
    Close,       // the only button of a dialog: both Enter and Escape press it
    Field,       // a field, which opens when the focus arrives
    Row,         // a row of a menu or of a table
    Opener,      // a menu row with a submenu, which the right arrow key opens
    MainRow,     // the chosen row of a table: arrow keys start at this row, and Enter presses it
    Entry,       // a row of a list of choices; Enter presses the dialog's default button
    Chosen,      // the chosen row of a list of choices: arrow keys start at this row
    EnterOpens,  // a list row that Enter opens, such as a folder among files
    RadioOn,     // a radio button that is on; Enter presses the dialog's default button
    List,        // a closed drop-down list: Down opens it
    Title,       // the title of a table column; arrow keys skip it
};

/// Sets whether Escape presses the "Cancel" button of the dialog that is laid out next. Of several
/// open dialogs, only one answers Escape.
void let_escape_close(bool this_dialog);

/// Moves the focus by `steps` widgets after the user has pressed Tab in a field. The focus waits
/// until the field has returned its text.
void go_on_after_field(int steps);

/// Whether the focused widget has a visible outline. Tab and the arrow keys show this outline, and
/// a click hides it.
bool key_focus_is_shown();

// Outside of dialogs and menus the keyboard belongs to the command line, unless the user has
// entered a key panel. A key panel is a window beside the drawing, such as the palette or the layer
// manager. Tab enters it from an empty command line, and keys then act as in a dialog.

/// Makes the window that is being laid out a key panel: a window beside the drawing, such as the
/// palette, that Tab can enter from an empty command line. `opened` is true in the first frame
/// after the user has opened the window.
///
/// Escape closes the key panel that has the keyboard. If the command line has the keyboard, Escape
/// closes the key panels that were opened since the last mouse click.
void make_key_panel(bool opened);
/// Joins the window that is being laid out to another window, so that Tab leads through the widgets
/// of both. The title strip of the palette uses this.
void share_keys_of(std::uint32_t window);
/// Gives the keyboard to the key panel that was opened last. A key panel is a window beside the
/// drawing, such as the palette. Returns false if none is open.
bool enter_key_panel();
void leave_key_panel();
/// Whether a key panel has the keyboard. A key panel is a window beside the drawing, such as the
/// palette. A mouse click anywhere gives the keyboard back to the command line.
bool keys_are_in_panel();

/// Lets the user find a row by typing the beginning of its name. This works in the menu or window
/// that is being laid out.
void mark_as_list();
bool list_is_open();
/// Whether the next typed letter continues the name of a list row, such as "a" after "L" for
/// "Layer". After a pause of a second, a letter begins another name.
bool letters_go_on();

/// Begins a frame. Lets the pressed keys move the focus, or press the focused widget. These keys
/// act on the widgets that the last frame has laid out.
void begin_keys(const WidgetKeys& keys);

}  // namespace quv::ui
