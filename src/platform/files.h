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
/// Returns the content of a file, or nothing if there is no such file. Fails if the file exists but
/// can't be read. The caller must not replace the file then, or its content would be lost.
Result<std::optional<std::string>> read_if_present(const fs::path& path);
/// Returns when a file was last changed, or nothing if there is no such file.
std::optional<fs::file_time_type> time_of(const fs::path& file);

/// A lock that tells other programs that this program works with a file. Renaming the file keeps
/// the lock. The lock ends with the last copy of this pointer, and with the program, even after a
/// crash.
using FileLock = std::shared_ptr<const void>;
/// Locks a file. Returns null if another lock holds the file, or if its disk doesn't support locks.
FileLock lock_file(const fs::path& file);
bool is_locked(const fs::path& file);

/// Tells which old files a save must keep for good. Usually the old file becomes the backup, and
/// the next save replaces the backup. The old content is then lost. This must not happen, for
/// example, if another user has saved the file meanwhile.
///
/// `must_keep` returns whether the old file must be kept. Such a file doesn't become the backup,
/// but gets the first free name of "{start}1{end}", "{start}2{end}" … Later saves don't touch a
/// file with such a name.
struct KeepRule {
    std::function<bool(const fs::path&)> must_keep;
    std::string start, end;
};
/// What `replace_file` has done. This is also filled in if the file was replaced, but its folder
/// could not be flushed to the disk.
struct Replacement {
    /// When the new file was written. Nothing if the file was not replaced.
    std::optional<fs::file_time_type> time;
    std::uint64_t disk = 0;           // the disk of the new file, as `disk_of` returns it
    bool had_old_file = false;        // whether the file existed before
    std::optional<fs::path> kept_as;  // the old file's new path, if it was kept beside the new one
    FileLock lock;                    // the lock on the new file, if `ReplaceOptions::locks` is set
};
/// Lets another thread cancel a call of `replace_file` that takes too long. Only the first call of
/// `cancel` or `complete` has an effect: `cancel` keeps the old file, and `complete` keeps the new
/// one.
class Cancellation {
  public:
    /// Cancels the replacement, so that the old file stays. Returns false if it is too late because
    /// the new file is complete.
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
    std::optional<KeepRule> keep_rule = {};
    /// Whether to lock the new file before it replaces the old one.
    bool locks = false;
    Replacement* report = nullptr;
    Cancellation* cancellation = nullptr;
};
/// Replaces a file, or creates it. Writes a temporary file in the same folder, flushes it to the
/// disk and puts it in the target's place. Symbolic links and permissions stay. Fails if the user
/// may not write to the target. After any error the target is either the old file or the new one.
Outcome replace_file(const fs::path& target, std::string_view content, const ReplaceOptions& = {});
/// Receives one piece of a file's content. A function of the type `Content` makes the content and
/// passes each piece to the `TakePiece` that it is given. So the content is never in memory as a
/// whole.
using TakePiece = std::function<void(std::string_view)>;
using Content = std::function<void(const TakePiece&)>;
Outcome replace_file(const fs::path& target, const Content& content, const ReplaceOptions& = {});
/// Deletes the temporary files that programs on this machine have left if they ended while they
/// were replacing this file.
void remove_temporary_files(const fs::path& target);
/// Deletes all temporary files in a folder that were left by programs which have ended. Only for
/// folders that no other machine uses.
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
/// Returns a folder that only this user can open, and makes it if it is missing. Usually this is
/// the folder `wanted`. If `wanted` belongs to another user, the result is a folder beside it with
/// this user's number in its name, such as "quvCAD-1000".
Result<fs::path> private_folder(const fs::path& wanted);
/// Returns the folders that `private_folder(wanted)` may have returned in the past. There are at
/// most two: `wanted` itself, and the folder beside it with this user's number in its name, such as
/// "quvCAD-1000". Missing folders and those of other users are left out.
std::vector<fs::path> private_folders(const fs::path& wanted);

/// Returns the number of the disk on which a file lies. Stored numbers tell later whether two files
/// are on the same disk, even if the disk no longer answers.
std::optional<std::uint64_t> disk_of(const fs::path& file);

/// Whether a path leads to a regular file, not a link, directly inside of the folder.
bool is_plain_file_in(const fs::path& file, const fs::path& folder);

/// For tests: makes the n-th file operation from now on fail with the given error. 1 is the next
/// operation, and 0 ends this.
void fail_file_operation(int n, std::errc error = std::errc::io_error);
/// For tests: calls `act` before the n-th file operation from now on. The operation itself is
/// carried out as usual.
void hold_file_operation(int n, std::function<void()> act);

}  // namespace quv::platform
