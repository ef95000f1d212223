#pragma once

#include <filesystem>

namespace quv {

class App;

// Tells the user about changes in the files of attached drawings and linked tables. Jobs look at
// the files in the background.
namespace attached {

/// Tells the user which attached drawings and linked tables of the current drawing have files that
/// have changed or disappeared since they were read.
void tell_changed(App& app);
/// Tells the user if a file that was just read is open in another tab with unsaved changes.
void tell_unsaved(App& app, const std::filesystem::path& read);

}  // namespace attached
}  // namespace quv
