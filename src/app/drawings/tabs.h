#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace quv {

class App;
struct Drawing;

// Several drawings side by side. Each keeps all that belongs to it, so that
// choosing another one moves nothing. While a dialog holds them (`App::is_busy`)
// they stay where they are.
namespace tabs {

/// "Drawing1" with its two sheets, or the next free name.
std::unique_ptr<Drawing> new_drawing(const App& app);
void open_new(App& app);
/// A drawing that was read comes in place of an untouched new one, else into a tab
/// of its own.
void open(App& app, std::unique_ptr<Drawing> read);
/// The drawing that shows was read anew, and shows as before.
void renew(App& app, std::unique_ptr<Drawing> read);

void show(App& app, std::size_t index);
/// Asks first when the drawing has unsaved changes.
void close(App& app, std::size_t index);
/// Without asking. After the last drawing comes a new one.
void close_current(App& app);
void close_others(App& app, std::uint64_t kept_serial);

}  // namespace tabs
}  // namespace quv
