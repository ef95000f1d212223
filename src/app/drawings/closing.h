#pragma once

#include <cstdint>
#include <string_view>
#include <variant>
#include <vector>

namespace quv {

class App;

// What goes on once the changes of the active drawing are saved or given up. It
// travels with the question and with the save that it waits for.

struct CloseWindow {
    std::vector<std::uint64_t> given_up;  // drawings whose changes nobody wants
};
struct CloseDrawing {};
struct CloseOtherDrawings {
    std::uint64_t kept;  // a drawing's serial number
};
/// Goes on with the next drawing to save, then with the update.
struct InstallUpdate {};
using TabAction = std::variant<CloseWindow, CloseDrawing, CloseOtherDrawings, InstallUpdate>;

/// The question about them.
struct SaveChanges {
    TabAction then;
};
/// "Save changes to Plan before {}?"
std::string_view reason_phrase(const TabAction& action);

enum class SaveChangesChoice : std::uint8_t { Save, DontSave, Cancel };

// Whatever would lose unsaved changes asks "Save changes?" first, and goes on
// with the answer.
namespace closing {

/// The window closes once no drawing has unsaved changes that somebody wants.
void request(App& app);
void answer(App& app, SaveChangesChoice choice);
void go_on(App& app, const TabAction& action);

/// The program ends; what is not saved is given up.
void end(App& app);
/// The system ends the program: what is not saved is offered at the next start.
void end_at_once(App& app);
/// The same when the display is gone, perhaps in the middle of what a command does.
void end_without_display(App& app);
/// When the program has broken down: a running command is left as it is.
void break_off(App& app);

}  // namespace closing
}  // namespace quv
