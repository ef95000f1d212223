#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "platform/files.h"

// Files by which unsaved drawings outlive the program, and what is found of them
// at the next start.
namespace quv {

/// The file of one open drawing. Its worker and its drawing share this: a file
/// that was discarded while it was being written does not come back, and nobody
/// waits for the worker.
struct AutosaveFile {
    std::filesystem::path path;
    std::atomic<bool> discarded{false};
    /// Other running programs don't offer the file meanwhile. Of its worker alone.
    platform::FileLock lock;

    explicit AutosaveFile(std::filesystem::path where) : path(std::move(where)) {}
    void discard();
};

/// The file that an ended program has left of a drawing, taken over from it.
struct RecoveredFile {
    std::filesystem::path path;
    platform::FileLock lock;
    /// Of the same drawing, the newest first: they serve where this one is damaged.
    std::vector<RecoveredFile> others = {};
};

/// A drawing that an ended program has left.
struct RecoveryEntry {
    std::filesystem::path file;
    std::chrono::system_clock::time_point time;
    std::vector<std::filesystem::path> older = {};  // of the same drawing
};
/// The dialog that offers them.
struct RecoveryList {
    std::vector<RecoveryEntry> drawings;
};

namespace autosave {

/// Made for its owner alone.
Result<std::filesystem::path> folder();
/// "breakdown-4120.txt" beside them: the calls in which the process 4120 has broken down. Empty
/// where no folder can be made.
std::filesystem::path trace_file();
/// Also in the one that served while another user's folder was in the way.
bool is_in_folder(const std::filesystem::path& file);
/// Letters and digits of any script, blanks, "-" and "_"; all others become "_".
std::string sanitize_file_stem(std::string_view name);
/// How the files of a drawing with this name begin.
std::string stem_for(std::string_view drawing);
/// "Plan-3-4120.quvcad": the drawing's name and number, and the process. Where an ended process
/// has left such a file, or a drawing has one of `taken`, the next number.
Result<std::filesystem::path> new_file(const std::filesystem::path& folder,
                                       std::string_view drawing, std::uint64_t serial,
                                       const std::vector<std::filesystem::path>& taken);
/// "Plan-3-4120+.quvcad": where a drawing is written that must not replace its earlier file.
/// Each "+" at the end says that the file is a later one.
std::filesystem::path name_beside(const std::filesystem::path& earlier);

/// The newest first, each drawing once, without the files of running programs.
std::vector<RecoveryEntry> files_of_ended_programs(
    const std::vector<std::filesystem::path>& own_files);
/// What killed programs were writing just then.
void remove_unfinished_files();
/// How the list calls a file: "Plan-3".
std::string shown_name(const std::filesystem::path& file);
/// "5 min ago"
std::string age(std::chrono::system_clock::duration since);
/// The drawing's name again: "recovered-Plan-3-4120" was "Plan".
std::string recovered_name(std::string_view stem);
/// Locks the files and moves them under "recovered-" names with our process number, never over
/// another one.
RecoveredFile take_for_recovery(const RecoveryEntry& entry);

}  // namespace autosave
}  // namespace quv
