#pragma once

#include <filesystem>

namespace quv {

class App;

// What the user should know of the files of attached drawings and linked tables. Jobs look at
// them, and nothing waits for that.
namespace attached {

/// Says which of the drawing's have changed since they were read.
void tell_changed(App& app);
/// Says so when a file that was read belongs to another open drawing with unsaved changes.
void tell_unsaved(App& app, const std::filesystem::path& read);

}  // namespace attached
}  // namespace quv
