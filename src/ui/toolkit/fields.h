#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "model/edit.h"
#include "platform/window.h"

// Fields for texts and numbers. They change what they are given once somebody is
// done: with Enter, with Tab, or when the field is left, before whatever made him
// leave it happens. Escape drops what was typed. A value that changes meanwhile
// doesn't disturb the typing.
//
//     if (field("Name", name)) rename(name);
namespace quv {
struct ChosenLengths;
}

namespace quv::ui {

struct FieldLook {
    float width = 0;             // 0: as its place
    std::string_view hint = {};  // while it is empty
    bool enabled = true;
    bool take_focus = false;    // opens it, with its text selected
    bool hears_rest = false;    // goes on with what is typed beside all fields of its dialog
    bool every_letter = false;  // changes while it is typed; Escape only leaves
    bool selects_all = false;   // when it is clicked, as numbers do
    bool for_several = false;   // others may have another text: what is typed counts also
                                // when it reads as before
    bool for_number = false;    // takes the number pad's decimal key as a point
    int lines = 1;              // with more, Enter makes a new line
    std::string_view unless_empty = {};  // why the dialog can't do without a text
    std::string_view tooltip = {};
};
/// Whether the text has changed in this frame.
bool field(std::string_view label, std::string& text, const FieldLook& look = {});

struct NumberLook {
    double least = -1e12, most = 1e12;      // what can be entered; others are still shown
    bool above_zero = false;                // 0 can't be entered, rather than becoming the least
    double drag = 0;                        // what a point adds when the number is dragged; 0: none
    int decimals = 4;                       // at most
    std::string_view unit = {};             // behind it: "%", "°", " mm"
    const ChosenLengths* length = nullptr;  // for a number that is one
    bool scale = false;                     // shows how far it is from `least` to `most`
    float width = 0;
    std::string_view hint = {};  // in place of a NaN
    bool enabled = true;
    bool take_focus = false;
    bool for_several = false;  // as with texts
    std::string_view tooltip = {};
};
/// A number that is dragged changes at once. What can't be read changes nothing and stays
/// in its field, marked.
bool number(std::string_view label, double& value, const NumberLook& look = {});
bool number(std::string_view label, int& value, const NumberLook& look = {});

/// Enter has just ended the field that was laid out last.
bool ended_by_enter();
/// The text that a field has just given back can't be taken. If Enter has ended it, it goes
/// on with what was typed; whoever has gone elsewhere finds the old text again.
void go_on_typing();

/// Whether all numbers of the dialog could be read. One that couldn't gets the keyboard.
bool numbers_are_read();

/// What one field changes while it is open, or one drag, is one run and so one step of
/// UNDO: `app.edit("Properties", change, run_of_changes())`.
EditRun run_of_changes();
/// Of the field that has just changed; with `every_letter` its text has changed since.
std::string_view text_before_typing();

// --- for the frame ---------------------------------------------------------------

/// How an event meets the field that has the keyboard.
enum class ForField : std::uint8_t {
    No,       // no field has it, or the event has nothing to do with it
    Types,    // belongs to the field
    Leads,    // through the list beside it, which shows what was typed before
    Ends,     // the field gives back its text before this happens
    EndsOnly  // the same, and nothing else happens
};
ForField for_field(const platform::Event& event);
/// Somebody types into a field or drags a number.
bool field_is_open();
/// The number that was dragged becomes the one from before. What else `run_of_changes` has
/// changed had values of its own.
bool drag_is_dropped();
/// Enter is about to end it.
void note_enter();
/// Lets the field end in this frame; with `drop`, what was typed is forgotten.
void end_field(bool drop);
/// Whatever the pointer holds is let go without effect; a dragged number is the one from before.
void drop_held();

/// What the field that has the keyboard gets in this frame.
void hear_in_field(const platform::Event& event);

void forget_fields();  // a new frame begins

}  // namespace quv::ui
