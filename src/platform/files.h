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

// Files on disk. Nothing that was saved is lost: a file is replaced only by a
// whole new one.
namespace quv::platform {

namespace fs = std::filesystem;

Result<std::string> read_file(const fs::path& path);
/// The same for a file that may not be there yet. After a failure it stands there, and must not
/// be replaced by what doesn't know its content.
Result<std::optional<std::string>> read_if_present(const fs::path& path);
/// When it was last changed; nothing when there is no such file.
std::optional<fs::file_time_type> time_of(const fs::path& file);

/// Says to other programs that this one works with a file, whatever its name becomes. It ends
/// with the last copy of the lock, and with the program however that ends.
using FileLock = std::shared_ptr<const void>;
/// Null when another lock holds the file, or nobody can lock it.
FileLock lock_file(const fs::path& file);
bool is_locked(const fs::path& file);

/// What to do with a file that somebody may miss once it is replaced: `is_missed` looks at it. It
/// is kept under the first free one of the names "{start}1{end}", "{start}2{end}" …, which no later
/// replacement touches, rather than as the backup.
struct MissedFile {
    std::function<bool(const fs::path&)> is_missed;
    std::string start, end;
};
/// What was done, also when just the last step has failed.
struct Replacement {
    /// Of the new file, once it has taken its place.
    std::optional<fs::file_time_type> time;
    std::uint64_t disk = 0;          // where it lies, as `disk_of` says
    bool stood_there = false;        // the file that it replaced
    std::optional<fs::path> missed;  // where that is kept
    FileLock lock;                   // of the new file, where that was wished
};
/// With this somebody gives up a replacement that takes too long. One of the two is first: the
/// file is replaced, or everything is as before.
class Cancellation {
  public:
    /// False: too late.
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
    /// Keep the old file under this name.
    std::optional<fs::path> backup;
    std::optional<MissedFile> missed = {};
    bool locks = false;  // the new file, before it takes its place
    Replacement* report = nullptr;
    Cancellation* cancellation = nullptr;
};
/// Writes a temporary file beside the target, flushes it and puts it in the target's place.
/// Keeps symbolic links and who has access; refuses a target that may not be written. Whatever
/// fails, the target is the old file or the new one.
Outcome replace_file(const fs::path& target, std::string_view content, const ReplaceOptions& = {});
/// The same with a content that hands its pieces over as they are made, so that it never
/// stands in memory as a whole.
using TakePiece = std::function<void(std::string_view)>;
using Content = std::function<void(const TakePiece&)>;
Outcome replace_file(const fs::path& target, const Content& content, const ReplaceOptions& = {});
/// Deletes what killed processes of this machine have left of replacing the file.
void remove_temporary_files(const fs::path& target);
/// The same for whatever was to be replaced in a folder that only this machine uses.
void remove_temporary_files_in(const fs::path& folder);
/// Whether the folder or the file itself keeps us from that.
bool forbids_replacement(const fs::path& file);
/// The file is somebody else's, in a folder where everybody replaces only his own.
bool only_its_owner_replaces(const fs::path& file);

/// quvCAD's folder for settings, made when missing.
fs::path settings_folder();
/// For files that outlive the process, such as autosaves.
fs::path temporary_folder();
/// A folder that only this user can use, made with its parents: `wanted`, or a name
/// beside it with the user's number when that belongs to somebody else.
Result<fs::path> private_folder(const fs::path& wanted);
/// Those of the two that stand there and are this user's.
std::vector<fs::path> private_folders(const fs::path& wanted);

/// The same number for files of one disk. Another disk may not answer while this one does.
std::optional<std::uint64_t> disk_of(const fs::path& file);

/// A regular file, not a link, directly inside the folder.
bool is_plain_file_in(const fs::path& file, const fs::path& folder);

/// Tests let the n-th file operation from now on fail (1 is the next one), with an
/// error of the device unless they name another; 0 ends that.
void fail_file_operation(int n, std::errc error = std::errc::io_error);
/// The same, but it waits until `act` has returned, and then goes on.
void hold_file_operation(int n, std::function<void()> act);

}  // namespace quv::platform
