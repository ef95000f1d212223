#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

#include "base/result.h"

// Reading, locking and replacing of files. A file is replaced only by a new one that is complete,
// so no error and no power cut leaves half a file.
namespace quv::platform {

namespace fs = std::filesystem;

Result<std::string> read_file(const fs::path& path);
/// Returns the content of a file, or nothing if there is no such file. After a failure there is a
/// file that can't be read. It must not be replaced then, or its content would be lost.
Result<std::optional<std::string>> read_if_present(const fs::path& path);
/// Returns when a file was last changed, or nothing if there is no such file.
std::optional<fs::file_time_type> time_of(const fs::path& file);

/// A lock that tells other programs that this one works with a file. It stays with the file when
/// that is renamed. It ends with the last copy of this pointer, and when the program ends in any
/// way.
using FileLock = std::shared_ptr<const void>;
/// Locks a file. Returns null if another lock holds the file, or if its disk has no locks.
FileLock lock_file(const fs::path& file);
bool is_locked(const fs::path& file);

/// What happens to an old file whose content may still be needed after a save, for example since
/// another user has saved it meanwhile. `is_missed` looks at the old file and decides. If it
/// returns true, the old file is not made the backup. It gets the first free name of
/// "{start}1{end}", "{start}2{end}" …, which later saves don't touch.
struct MissedFile {
    std::function<bool(const fs::path&)> is_missed;
    std::string start, end;
};
/// What `replace_file` has done. This is also filled if only the last step has failed, the flushing
/// of the folder.
struct Replacement {
    /// When the new file was written; nothing if it is not in its place.
    std::optional<fs::file_time_type> time;
    std::uint64_t disk = 0;          // the disk of the new file, as `disk_of` returns it
    bool stood_there = false;        // whether there was an old file
    std::optional<fs::path> missed;  // where a missed old file is now
    FileLock lock;                   // the lock on the new file, if `ReplaceOptions::locks` is set
};
/// Lets another thread cancel a call of `replace_file` that takes too long. The first of two events
/// decides: `cancel` keeps the old file, and `complete` keeps the new one.
class Cancellation {
  public:
    /// Returns false if it is too late, since the new file is complete.
    bool cancel() { return decide(State::Cancelled); }
    bool complete() { return decide(State::Complete); }
    bool is_cancelled() const { return state_ == State::Cancelled; }

  private:
    enum class State : std::uint8_t { Open, Cancelled, Complete };
    bool decide(State wanted) {
        State before = State::Open;
        return state_.compare_exchange_strong(before, wanted) || before == wanted;
    }
    std::atomic<State> state_{State::Open};
};
struct ReplaceOptions {
    /// The name under which the old file is kept as the backup.
    std::optional<fs::path> backup;
    std::optional<MissedFile> missed = {};
    /// Whether to lock the new file before it takes its place.
    bool locks = false;
    Replacement* report = nullptr;
    Cancellation* cancellation = nullptr;
};
/// Replaces a file, or creates it. Writes a temporary file in the same folder, flushes it to the
/// disk and puts it in the target's place. Symbolic links and permissions stay. Fails if the user
/// may not write to the target. After any error the target is either the old file or the new one.
Outcome replace_file(const fs::path& target, std::string_view content, const ReplaceOptions& = {});
/// A file's content that is made piece by piece, so that it is never in memory as a whole. The
/// function `Content` hands each piece to the `TakePiece` that it is given.
using TakePiece = std::function<void(std::string_view)>;
using Content = std::function<void(const TakePiece&)>;
Outcome replace_file(const fs::path& target, const Content& content, const ReplaceOptions& = {});
/// Deletes the temporary files that programs on this machine have left if they ended while they
/// were replacing this file.
void remove_temporary_files(const fs::path& target);
/// Deletes the temporary files that ended programs have left in a folder, for all files in it. Only
/// for folders that no other machine uses.
void remove_temporary_files_in(const fs::path& folder);
/// Whether the permissions of a file or of its folder forbid this user to replace the file.
bool forbids_replacement(const fs::path& file);
/// Whether a file belongs to another user, in a folder where all users may replace only their own
/// files, such as /tmp.
bool only_its_owner_replaces(const fs::path& file);

/// Returns quvCAD's folder for settings, and makes it if it is missing.
fs::path settings_folder();
/// Returns the folder for files that outlive the program, such as autosaves.
fs::path temporary_folder();
/// Returns a folder that only this user can open, and makes it if it is missing. This is `wanted`,
/// or, if that belongs to another user, a folder beside it with this user's number in its name:
/// "quvCAD-1000".
Result<fs::path> private_folder(const fs::path& wanted);
/// Returns those folders of `private_folder` that exist and belong to this user: `wanted`, the
/// folder beside it, or both.
std::vector<fs::path> private_folders(const fs::path& wanted);

/// Returns the number of the disk on which a file lies. Stored numbers tell whether two files are
/// on the same disk without asking a disk that may not answer.
std::optional<std::uint64_t> disk_of(const fs::path& file);

/// Whether a path leads to a regular file, not a link, directly inside of the folder.
bool is_plain_file_in(const fs::path& file, const fs::path& folder);

/// For tests: makes the n-th file operation from now on fail with the given error. 1 is the next
/// operation, and 0 ends this.
void fail_file_operation(int n, std::errc error = std::errc::io_error);
/// For tests: calls `act` before the n-th file operation from now on. The operation then goes on.
void hold_file_operation(int n, std::function<void()> act);

}  // namespace quv::platform
