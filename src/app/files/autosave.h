#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "platform/files.h"

// Autosaves: copies of unsaved drawings that outlive the program. These functions name the files,
// and find them when the program starts again.
namespace quv {

/// The autosave of an open drawing. The drawing and the job that writes the file share this object.
/// If the autosave is discarded while the job writes it, the job deletes the file afterwards. So
/// `discard` need not wait for the job.
struct AutosaveFile {
    std::filesystem::path path;
    std::atomic<bool> discarded{false};
    /// The lock by which other running copies of the program know that the file is still in use.
    /// Only the job that writes the file sets it.
    platform::FileLock lock;

    explicit AutosaveFile(std::filesystem::path where) : path(std::move(where)) {}
    /// Deletes the file, now or as soon as it is written.
    void discard();
};

/// An autosave that an earlier run of quvCAD has left, and that this run has taken over.
struct RecoveredFile {
    std::filesystem::path path;
    platform::FileLock lock;
    /// Older autosaves of the same drawing, the newest first. They are read if this one is damaged.
    std::vector<RecoveredFile> others = {};
};

/// A drawing whose unsaved changes are in an autosave, because an earlier run of quvCAD has ended
/// without a save.
struct RecoveryEntry {
    std::filesystem::path file;
    std::chrono::system_clock::time_point time;
    std::vector<std::filesystem::path> older = {};  // older autosaves of the drawing
};
/// The dialog that lists the unsaved drawings of earlier runs of quvCAD.
struct RecoveryList {
    std::vector<RecoveryEntry> drawings;
};

namespace autosave {

/// Returns the folder for autosaves, and makes it if it is missing. Only this user can open it.
Result<std::filesystem::path> folder();
/// Returns the file for the stack trace of a crash: "breakdown-4120.txt" in the folder for
/// autosaves, for the process 4120. Returns an empty path if there is no such folder.
std::filesystem::path trace_file();
/// Whether a file is in a folder for autosaves.
bool is_in_folder(const std::filesystem::path& file);
/// Returns a text that can be a part of a file name. Keeps the letters and digits of all scripts,
/// spaces, "-" and "_". All other characters become "_".
std::string sanitize_file_stem(std::string_view name);
/// Returns the beginning of the file name for autosaves of a drawing with this name.
std::string stem_for(std::string_view drawing);
/// Returns the path for a new autosave, such as "Plan-3-4120.quvcad": the drawing's name, its
/// serial number and the id of this process. If an older file or a file in `taken` has this name,
/// the next free number replaces the serial number.
Result<std::filesystem::path> new_file(const std::filesystem::path& folder,
                                       std::string_view drawing, std::uint64_t serial,
                                       const std::vector<std::filesystem::path>& taken);
/// Returns the path for a later autosave that must not replace the earlier one. The new name has
/// one "+" more: "Plan-3-4120.quvcad" gives "Plan-3-4120+.quvcad".
std::filesystem::path later_name(const std::filesystem::path& earlier);

/// Returns the unsaved drawings that earlier runs of quvCAD have left as autosaves, the newest
/// first. Leaves out `own_files` and the files of other copies of quvCAD that are still running.
std::vector<RecoveryEntry> files_of_ended_programs(
    const std::vector<std::filesystem::path>& own_files);
/// Deletes incomplete autosaves, which earlier runs of quvCAD were writing when they were killed.
void remove_unfinished_files();
/// Returns the name of an autosave in the dialog: "Plan-3" for "Plan-3-4120.quvcad".
std::string shown_name(const std::filesystem::path& file);
/// Returns the age of a file as text, such as "5 min ago".
std::string age(std::chrono::system_clock::duration since);
/// Returns the name of the drawing to which an autosave belongs: "recovered-Plan-3-4120" gives
/// "Plan".
std::string recovered_name(std::string_view stem);
/// Takes over the autosaves of a drawing from an earlier run of quvCAD. Locks the files and gives
/// them names such as "recovered-Plan-3-4120.quvcad", where 4120 is the id of this process. Never
/// replaces another file.
RecoveredFile take_for_recovery(const RecoveryEntry& entry);

}  // namespace autosave
}  // namespace quv
