#pragma once

#include <cstdint>
#include <string_view>
#include <variant>
#include <vector>

namespace quv {

class App;

// Actions that would lose unsaved changes, such as closing a drawing. They are carried out after
// the user has answered "Save changes?", and after the drawing was saved if the user wants that.

struct CloseWindow {
    /// Serial numbers of the drawings whose changes the user has chosen not to save.
    std::vector<std::uint64_t> given_up;
};
struct CloseDrawing {};
struct CloseOtherDrawings {
    std::uint64_t kept;  // serial number of the drawing that stays open
};
/// Installs an update of the program. If any drawing still has unsaved changes, saves this drawing
/// first.
struct InstallUpdate {};
using TabAction = std::variant<CloseWindow, CloseDrawing, CloseOtherDrawings, InstallUpdate>;

/// The dialog that asks "Save changes?". `then` is the action that follows, such as closing the
/// drawing.
struct SaveChanges {
    TabAction then;
};
/// Returns the end of the question "Save changes to Plan before closing it?": "closing it", or
/// "closing" if the whole window closes.
std::string_view reason_phrase(const TabAction& action);

enum class SaveChangesChoice : std::uint8_t { Save, DontSave, Cancel };

// Closes drawings and the program. Asks "Save changes?" before unsaved changes are lost.
namespace closing {

/// Closes the window and ends the program. Asks first for each drawing with unsaved changes.
void request(App& app);
/// Carries out what the user has chosen in the dialog "Save changes?".
void answer(App& app, SaveChangesChoice choice);
/// Carries out an action after the user has saved the current drawing or has chosen not to save it.
void go_on(App& app, const TabAction& action);

/// Ends the program, and discards unsaved changes with their autosaves.
void end(App& app);
/// Ends the program without a question, because the system wants to end it. Unsaved changes are
/// autosaved, and offered at the next start.
void end_at_once(App& app);
/// Ends the program because the display is gone. That may happen in the middle of an edit, so
/// unsaved changes are autosaved before the running command is ended.
void end_without_display(App& app);
/// Ends the program after a crash. Autosaves unsaved changes and leaves the running command as it
/// is.
void end_after_crash(App& app);

}  // namespace closing
}  // namespace quv
