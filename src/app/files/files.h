#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/drawings/closing.h"
#include "app/files/autosave.h"
#include "app/files/file_chooser.h"
#include "app/files/recent_files.h"
#include "base/result.h"
#include "platform/clock.h"
#include "platform/files.h"

namespace quv {

struct FileState {
    /// A file that a cancelled job was writing. The job may still wait for the disk, and can't be
    /// stopped meanwhile. Until the job has ended, no other job may write to the file.
    struct GivenUp {
        std::filesystem::path target;
        std::weak_ptr<const platform::Cancellation> job;  // expires when the job has ended
    };
    std::vector<GivenUp> given_up;

    std::filesystem::path last_folder;  // folder in which the user has chosen a file last
    bool desktop_asks = true;           // whether the desktop's file dialog is used, not our own
    std::vector<RecentDrawing> recent;  // includes the drawings of other running copies
    double autosave_minutes = 10;       // time between two autosaves; 0: no autosaves
    platform::Instant last_autosave = platform::now();
};

// Opens, saves and exports drawings, and lets the user choose files. Jobs read and write the files
// in the background.
namespace files {

/// Finds out in the background whether the desktop has a file dialog. To be called at the start of
/// the program. Otherwise the first file dialog would have to wait for the result, and input that
/// the user types meanwhile would be lost.
void look_for_dialog(App& app);
/// Lets the user choose a file, in the desktop's dialog or in the program's own. Calls `then` with
/// the file, or `otherwise` if the user cancels.
void ask(App& app, platform::FileQuestion question, FileChooser::Then then,
         FileChooser::Otherwise otherwise = {});

/// Opens a drawing in a tab. If the file is open already, shows its tab.
void open(App& app, const std::filesystem::path& path);
/// Opens a drawing from the autosave that a program has left when it ended without a save.
void open_recovered(App& app, const RecoveredFile& file);
void choose_and_open(App& app);
void choose_and_import_dxf(App& app);

/// The file of an open drawing. Different paths can lead to the same file, and only the disk can
/// tell whether they do. So jobs get a list of all `FileInUse`. Before a job opens or replaces a
/// file, it looks for the file in this list (`drawing_with_file`).
struct FileInUse {
    std::uint64_t drawing;  // serial number of the drawing
    std::filesystem::path path;
    std::optional<std::uint64_t> disk;
};
std::vector<FileInUse> files_in_use(const App& app);
/// Returns the serial number of the open drawing to which a file belongs; nothing if there is none.
/// Asks the disk, so only jobs may call this.
std::optional<std::uint64_t> drawing_with_file(const std::filesystem::path& file,
                                               const std::vector<FileInUse>& in_use);

/// Returns the path under which a save keeps the old file as a backup: "Plan.quvcad.bak". Very long
/// names are cut. If there already is a folder with this name, or a file that only another user may
/// replace, returns "Plan.quvcad.bak2" or the next free number.
std::filesystem::path backup_of(const std::filesystem::path& file);

/// Saves the current drawing. Lets the user choose a file if the drawing has none. Carries out
/// `then` afterwards, unless the save fails or the drawing is changed meanwhile.
void save(App& app, std::optional<TabAction> then = {});
/// Lets the user choose a file, and saves the current drawing there. Carries out `then` afterwards,
/// unless the save fails or the drawing is changed meanwhile.
void save_as(App& app, std::optional<TabAction> then = {});
/// Waits until a save that is under way has ended, for at most 5 seconds.
void finish_saving(App& app);
void choose_and_export_dxf(App& app);

/// Writes an export in place of an old file. If the old file is an export of this program, it
/// becomes the backup. Any other file is kept under a new name such as "site-replaced1.dxf", since
/// it may be the only copy.
Outcome replace_by_export(const std::filesystem::path& target, const platform::Content& content,
                          platform::Replacement& done, platform::Cancellation* cancellation = {});
/// If an old file was kept under a new name, tells the user this name. Says nothing about an old
/// file that has become the backup.
void tell_of_kept_version(App& app, const platform::Replacement& done);

/// A file that is written while the user waits.
struct Writing {
    std::string label;  // what the user reads, such as "Saving drawing"
    std::filesystem::path target;
    std::function<Outcome(platform::Cancellation&)> write;
    std::function<void(App&)> then;            // called after a success
    std::function<void(App&)> otherwise = {};  // called after a failure
};
/// Writes a file in the background while the user waits, and tells him whether that has worked. If
/// the job takes long, the user can cancel it.
void write(App& app, Writing job);

}  // namespace files
}  // namespace quv
