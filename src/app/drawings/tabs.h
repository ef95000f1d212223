#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace quv {

class App;
struct Drawing;

// The open drawings, each with a tab. As long as the user waits for a file or answers a dialog
// about a drawing (`App::is_busy`), he can't open, close or choose drawings.
namespace tabs {

/// Returns an empty drawing with two layouts. Its name is "Drawing1", or "Drawing2" if an open
/// drawing has that name, and so on.
std::unique_ptr<Drawing> new_drawing(const App& app);
void open_new(App& app);
/// Shows a drawing that was read from a file. The drawing replaces the current one if that is new
/// and untouched, and otherwise gets a tab of its own.
void open(App& app, std::unique_ptr<Drawing> read);
/// Replaces the current drawing after its file was read again. The user still sees the same layout
/// and the same part of the model.
void renew(App& app, std::unique_ptr<Drawing> read);

void show(App& app, std::size_t index);
/// Closes a drawing. Asks first if it has unsaved changes.
void close(App& app, std::size_t index);
/// Closes the current drawing without asking. If it was the last one, a new drawing takes its
/// place.
void close_current(App& app);
/// Closes all drawings but one. Asks first for each drawing with unsaved changes.
void close_others(App& app, std::uint64_t kept_serial);

}  // namespace tabs
}  // namespace quv
