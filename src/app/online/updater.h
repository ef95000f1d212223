#pragma once

#include <string>

#include "app/online/update.h"

namespace quv {

class App;

/// The dialog about a newer build.
struct UpdateOffer {
    Update update;
    std::string message = {};  // why it is not installed yet
    bool has_failed = false;   // the user can still get it from the download page
    bool installing = false;
};

// The program finds a newer build of itself, and installs it when the user wants it.
namespace updater {

/// Asks the web server in the background. Whoever has no network hears nothing of it.
void look_for_update(App& app);

/// A drawing is not saved, or a block is still being edited.
bool has_to_save(const App& app);
/// Saves all drawings, one after the other; then replaces the program and starts the
/// new one in place of this.
void install(App& app);

/// Deletes what the last update has left, now that its program runs.
void remove_previous_program();

}  // namespace updater
}  // namespace quv
