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
    /// What was given up while it was being written. A disk that answers again goes on with it, so
    /// nothing else is written there until then.
    struct GivenUp {
        std::filesystem::path target;
        std::weak_ptr<const platform::Cancellation> job;  // for as long as it lasts
    };
    std::vector<GivenUp> given_up;

    std::filesystem::path last_folder;  // in which a file was chosen
    bool desktop_asks = true;           // else the program's own dialog does
    std::vector<RecentDrawing> recent;  // of this and other programs
    double autosave_minutes = 10;       // 0: never
    platform::Instant last_autosave = platform::now();
};

// Drawings on disk, read and written in the background.
namespace files {

/// Finds out early whether the desktop has a dialog for files: looked for only once there is a
/// question, it would miss what is typed meanwhile.
void look_for_dialog(App& app);
/// With the desktop's dialog or our own. `otherwise` follows when the user cancels.
void ask(App& app, platform::FileQuestion question, FileChooser::Then then,
         FileChooser::Otherwise otherwise = {});

/// A drawing that is open already is shown.
void open(App& app, const std::filesystem::path& path);
void open_recovered(App& app, const RecoveredFile& file);
void choose_and_open(App& app);
void choose_and_import_dxf(App& app);

/// The file of an open drawing. Only the disk knows which names mean the same file, so that is
/// found out by workers.
struct FileInUse {
    std::uint64_t drawing;  // its serial number
    std::filesystem::path path;
    std::optional<std::uint64_t> disk;
};
std::vector<FileInUse> files_in_use(const App& app);
/// The drawing that is saved to this file.
std::optional<std::uint64_t> user_of(const std::filesystem::path& file,
                                     const std::vector<FileInUse>& in_use);

/// "Plan.quvcad.bak", where a drawing stays that another one replaces; of a long name as much as
/// fits. "Plan.quvcad.bak2" where a folder has that name, or a colleague's refused save has left
/// the other one, and only he can replace it.
std::filesystem::path backup_of(const std::filesystem::path& file);

/// `then` follows only when everything has been saved.
void save(App& app, std::optional<TabAction> then = {});
void save_as(App& app, std::optional<TabAction> then = {});
/// Waits some seconds for a save that is under way, and for what follows it.
void finish_saving(App& app);
void choose_and_export_dxf(App& app);

/// Replaces a file by an export. What is none of ours is kept beside it as "site-replaced1.dxf":
/// nobody else may have it. The backup has our last export.
Outcome replace_by_export(const std::filesystem::path& target, const platform::Content& content,
                          platform::Replacement& done, platform::Cancellation* cancellation = {});
/// Tells that a version is kept under a name of its own, if one is.
void tell_of_kept_version(App& app, const platform::Replacement& done);

/// Writes a file while the user waits, and tells how it went. Where that takes long, he can give
/// it up.
struct Writing {
    std::string label;
    std::filesystem::path target;
    std::function<Outcome(platform::Cancellation&)> write;
    std::function<void(App&)> then;  // after a success
    std::function<void(App&)> otherwise = {};
};
void write(App& app, Writing job);

}  // namespace files
}  // namespace quv
