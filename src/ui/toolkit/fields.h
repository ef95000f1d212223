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
// While the user types, the field works on a copy, and `name` stays as it is. It changes when the
// user presses Enter or Tab or clicks elsewhere, and does so before that click has any effect.
// Escape drops what was typed.
namespace quv {
struct ChosenLengths;
}

namespace quv::ui {

struct FieldLook {
    float width = 0;             // in points; 0: as wide as its place
    std::string_view hint = {};  // shown while the field is empty
    bool enabled = true;
    bool take_focus = false;    // opens the field, with its text selected
    bool hears_rest = false;    // opens when the user types in its dialog while no field is open
    bool every_letter = false;  // returns the text after each character, so Escape can't drop it
    bool selects_all = false;   // a click selects the whole text, as in number fields
    /// The field stands for several objects whose texts may differ. What is typed then counts as a
    /// change even if the text reads as before.
    bool for_several = false;
    bool for_number = false;  // the decimal key of the number pad types a point, never a comma
    int lines = 1;            // height in lines; with more than one, Enter adds a line
    /// For a text that must not be empty: the sentence that asks for it, such as "Enter a name for
    /// the style." "OK" doesn't close the dialog before.
    std::string_view unless_empty = {};
    std::string_view tooltip = {};
};
/// Lays out a text field. Returns whether `text` has changed in this frame.
bool field(std::string_view label, std::string& text, const FieldLook& look = {});

struct NumberLook {
    double least = -1e12, most = 1e12;  // limits of the input; a `value` beyond them is still shown
    bool above_zero = false;            // refuses 0 and less instead of raising them to `least`
    double drag = 0;   // what the number gains for each point of dragging; 0: can't be dragged
    int decimals = 4;  // greatest number of decimals shown
    std::string_view unit = {};             // shown after the number: "%", "°", " mm"
    const ChosenLengths* length = nullptr;  // for a length: how the drawing writes lengths
    bool scale = false;  // shows as a bar where the value lies between `least` and `most`
    float width = 0;
    std::string_view hint = {};  // shown when the value is NaN
    bool enabled = true;
    bool take_focus = false;
    bool for_several = false;  // typing the number that is shown counts as a change, too
    std::string_view tooltip = {};
};
/// Lays out a field for a number. Returns whether `value` has changed in this frame. Dragging
/// changes the value at once. A text that is no number changes nothing: it stays in the field, with
/// a red outline.
bool number(std::string_view label, double& value, const NumberLook& look = {});
bool number(std::string_view label, int& value, const NumberLook& look = {});

/// Whether Enter has just ended the field that was laid out last.
bool ended_by_enter();
/// Opens the field again that Enter has just ended, with what was typed. For callers that refuse
/// the text. If Tab or a click has ended the field, this does nothing, and the field shows its old
/// text.
void go_on_typing();

/// Whether all fields of the dialog in front have valid input. If one has not, that field opens.
bool numbers_are_read();

/// Identifies the changes that one open field or one drag makes. Edits with the same run are one
/// step of UNDO: `app.edit("Properties", change, run_of_changes())`.
EditRun run_of_changes();
/// The text that the field opened last had before the user began to type.
std::string_view text_before_typing();

// --- for the frame ---------------------------------------------------------------

/// What an input event means for the open field.
enum class ForField : std::uint8_t {
    No,       // no field is open, or the event doesn't concern it
    Types,    // is for the open field
    Leads,    // moves through the list beside the field, which stays open
    Ends,     // the field returns its text first, and then the event has its effect
    EndsOnly  // the field returns its text, and the event has no other effect
};
ForField for_field(const platform::Event& event);
/// Whether the user types in a field or drags a number.
bool field_is_open();
/// Whether the drag of a number has just been cancelled. The caller then undoes `run_of_changes`:
/// the number may stand for several objects that had different values.
bool drag_is_dropped();
/// Notes that Enter is about to end the open field, so that `go_on_typing` can open it again.
void note_enter();
/// Ends the open field, or the drag of a number, in this frame. With `drop`, the old text or number
/// stays.
void end_field(bool drop);
/// Ends whatever the mouse drags, without effect. A dragged number gets back its old value.
void drop_held();

/// Keeps an input event for the open field, which uses it when it is laid out. If no field is open,
/// typed characters are kept for a field that `hears_rest`.
void hear_in_field(const platform::Event& event);

/// Begins a frame. Closes the open field if the last frame has not laid it out.
void forget_fields();

}  // namespace quv::ui
