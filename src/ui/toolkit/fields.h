#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "model/edit.h"
#include "platform/window.h"

// Fields in which the user types texts and numbers:
//
//     if (field("Name", name)) rename(name);
//
// While the user types, the field works on a copy of `name`. The copy replaces `name` when the user
// presses Enter or Tab, or clicks elsewhere. This happens before the click has any other effect.
// Escape drops the copy.
namespace quv {
struct ChosenLengths;
}

namespace quv::ui {

struct FieldLook {
    float width = 0;             // in points; 0: all the width that is available
    std::string_view hint = {};  // shown while the field is empty
    bool enabled = true;
    bool take_focus = false;  // opens the field, with its text selected
    // Whether this field opens by itself when the user types characters while no field is open.
    // Search fields of dialogs do this.
    bool takes_unclaimed_typing = false;
    // Whether `text` changes with each typed character. Then Escape can't restore the old text.
    bool returns_each_change = false;
    bool selects_all = false;  // a click selects the whole text, as in number fields
    /// The field stands for several objects whose texts may differ. Then a typed text counts as a
    /// change even if the field showed the same text before.
    bool for_several = false;
    bool for_number = false;  // the decimal key of the number pad types a point, never a comma
    int lines = 1;            // height in lines; with more than one, Enter adds a line
    /// The message if the user leaves the field empty, such as "Enter a name for the style."
    /// Without a message, the field may be empty.
    std::string_view unless_empty = {};
    std::string_view tooltip = {};
};
/// Lays out a text field. Returns whether `text` has changed in this frame.
bool field(std::string_view label, std::string& text, const FieldLook& look = {});

struct NumberLook {
    double least = -1e12, most = 1e12;  // limits of the input; a `value` beyond them is still shown
    bool above_zero = false;            // refuses 0 and less instead of raising them to `least`
    /// How much the number grows when the user drags it with the mouse by one point to the right. 0
    /// if the number can't be dragged.
    double drag = 0;
    int decimals = 4;                       // greatest number of decimals shown
    std::string_view unit = {};             // shown after the number: "%", "°", " mm"
    const ChosenLengths* length = nullptr;  // for a length: how the drawing writes lengths
    bool scale = false;  // a bar in the field shows where the value lies between `least` and `most`
    float width = 0;
    std::string_view hint = {};  // shown when the value is NaN
    bool enabled = true;
    bool take_focus = false;
    /// The field stands for several objects whose numbers may differ. Then a typed number counts as
    /// a change even if the field showed the same number before.
    bool for_several = false;
    std::string_view tooltip = {};
};
/// Lays out a field for a number. Returns whether `value` has changed in this frame. Dragging
/// changes the value at once. A text that is no number changes nothing: it stays in the field, with
/// a red outline.
bool number(std::string_view label, double& value, const NumberLook& look = {});
bool number(std::string_view label, int& value, const NumberLook& look = {});

/// Whether Enter has just ended the typing in the field that was laid out last.
bool ended_by_enter();
/// Opens a field again after Enter, with the typed text still in it. To be called if this text
/// isn't acceptable. Does nothing if the typing was ended by Tab or a click.
void go_on_typing();

/// Returns whether all fields of the front dialog have valid input. Otherwise opens a field with
/// invalid input, so that the user can correct it.
bool all_input_is_valid();

/// Returns the `EditRun` of the present typing or dragging in a field. UNDO takes back all edits
/// with the same `EditRun` in one step: `app.edit("Properties", change, run_of_changes())`.
EditRun run_of_changes();
/// Returns the text that was in the last opened field before the user began to type.
std::string_view text_before_typing();

// --- for the frame ---------------------------------------------------------------

/// What an input event means for the open field, in which the user types.
enum class ForField : std::uint8_t {
    No,       // the event has no meaning for a field
    Types,    // the field uses the event, such as a typed character
    Leads,    // the event moves the focus in a list beside the field, and the field stays open
    Ends,     // the event ends the typing in the field, and then has its own effect
    EndsOnly  // the event ends the typing in the field, and has no other effect
};
ForField for_field(const platform::Event& event);
/// Whether the user types in a field or drags a number.
bool field_is_open();
/// Whether the user has just cancelled the dragging of a number. The caller then takes back all
/// edits that the drag has made.
bool drag_is_dropped();
/// Notes that Enter is about to end the typing in a field, so that `go_on_typing` can open this
/// field again.
void note_enter();
/// Ends the typing in a field, or the dragging of a number. If `drop` is true, the old text or
/// number comes back.
void end_field(bool drop);
/// Cancels whatever the user drags with the mouse. A dragged number gets back its old value.
void drop_held();

/// Passes an input event to the field in which the user types. If no field is open, a typed
/// character may open a search field (`FieldLook::takes_unclaimed_typing`).
void hear_in_field(const platform::Event& event);

/// Begins a frame. If the last frame has not laid out the field in which the user types, this field
/// is closed.
void forget_fields();

}  // namespace quv::ui
