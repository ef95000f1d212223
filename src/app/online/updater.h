#pragma once

#include <string>

#include "app/online/update.h"

namespace quv {

class App;

/// The dialog that offers a newer build.
struct UpdateOffer {
    Update update;
    std::string message = {};  // why the update is not installed yet
    bool has_failed = false;   // the installation failed, so the dialog offers the download page
    bool installing = false;
};

// Finds newer builds of this program, and installs them if the user wants that.
namespace updater {

/// Asks the web server for a newer build in the background. If there is one, opens the dialog that
/// offers it. Ignores all errors, such as a missing network connection.
void look_for_update(App& app);

/// Whether a drawing has unsaved changes, or a block is open in the block editor.
bool has_to_save(const App& app);
/// Saves all drawings, one after the other. Then downloads the new program, replaces the file of
/// the running program with it, and starts it.
void install(App& app);

/// Deletes the previous version of the program, which the last update has kept as a backup.
void remove_previous_program();

}  // namespace updater
}  // namespace quv
