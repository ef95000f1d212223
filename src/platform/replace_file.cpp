#include <fcntl.h>
#include <sys/stat.h>

#include <optional>
#include <utility>

#include "base/text.h"
#include "platform/files.h"
#include "platform/system_call.h"
#include "platform/temporary_file.h"
#include "platform/temporary_names.h"

// `replace_file` replaces a file by a new version, so that nothing is lost whatever happens.
// temporary_file.h explains the method.
namespace quv::platform {
namespace {

/// Flushes the folder of a file to the disk. Otherwise a power cut could undo the file's new name.
Outcome flush_folder(const fs::path& file) {
    const Descriptor folder(
        attempt([&] { return ::open(folder_of(file).c_str(), O_RDONLY | O_CLOEXEC); }));
    // A folder may be writable but not readable, and some file systems can't flush a folder. The
    // save is a success all the same.
    if (!folder) return errno == EACCES ? Outcome(Done{}) : Outcome(system_failure());
    if (attempt([&] { return ::fsync(folder.get()); }) == -1 && errno != EINVAL &&
        errno != ENOTSUP) {
        return system_failure();
    }
    return Done{};
}

/// Returns the file to which a path leads through symbolic links. A save replaces that file, and
/// the links stay.
Result<fs::path> follow_links(fs::path path) {
    constexpr int most_links = 40;
    for (int i = 0; i < most_links; ++i) {
        std::error_code error;
        const fs::path next = fs::read_symlink(path, error);
        if (error) return path;
        path = folder_of(path) / next;  // an absolute path in the link replaces the folder
    }
    return system_failure(ELOOP);
}

/// Whether a file must not be replaced, because this user has no permission to write to it. A file
/// that nobody may write to was protected on purpose. So it isn't replaced even for the
/// administrator, who could write to any file.
bool is_protected(const PresentFile& file) {
    constexpr mode_t anyone_writes = S_IWUSR | S_IWGRP | S_IWOTH;
    return !(file.info.st_mode & anyone_writes) ||
           ::faccessat(AT_FDCWD, file.path.c_str(), W_OK, AT_EACCESS) == -1;
}

/// Returns the file that a new one would replace, or nothing if there is none. Fails if the file is
/// protected.
Result<std::optional<PresentFile>> find_replaceable(const fs::path& place) {
    Result<std::optional<PresentFile>> present = find_present(place);
    if (present && *present && is_protected(**present)) return system_failure(EACCES);
    return present;
}

fs::file_time_type time_of(const struct stat& file) {
    const std::chrono::nanoseconds since_1970 =
        std::chrono::seconds(file.st_mtim.tv_sec) + std::chrono::nanoseconds(file.st_mtim.tv_nsec);
    return fs::file_time_type::clock::from_sys(
        std::chrono::sys_time<std::chrono::nanoseconds>(since_1970));
}

/// One call of `replace_file`. The new version is written beside the old file, then the two files
/// exchange their names. To become the backup, the old file exchanges its name with the previous
/// backup. All steps can be undone until the replacement is complete.
class Replacing {
  public:
    Replacing(fs::path place, const ReplaceOptions& options)
        : place_(std::move(place)), options_(options), file_(place_), copy_(place_) {}

    Outcome run(const Content& content) {
        Outcome done = write(content);
        if (done) done = put_in_place();
        if (!done) return done;
        done = keep_old();
        remove_leftovers(place_);
        const Outcome flushed = flush_folder(place_);
        if (done) report();
        // The user may have cancelled the save during any of these steps.
        if (done && options_.cancellation && !options_.cancellation->complete()) {
            done = system_failure(ECANCELED);
        }
        if (!done) return take_back(done.failure());
        if (is_kept_) file_.release();
        return flushed;
    }

  private:
    bool must_keep(const fs::path& file) const {
        return options_.keep_rule && options_.keep_rule->must_keep(file);
    }

    Outcome write(const Content& content) {
        const auto old = find_replaceable(place_);
        if (!old) return old.failure();
        if (Outcome written = file_.write(content, *old); !written) return written;
        const auto written = find_present(file_.path());
        if (!written || !*written) return system_failure(ENOENT);
        placed_ = {place_, (*written)->info};
        if (options_.locks) lock_ = lock_file(file_.path());
        return Done{};
    }

    Outcome put_in_place() {
        const auto old = find_replaceable(place_);  // another program may have saved since `write`
        if (!old) return old.failure();
        if (options_.cancellation && options_.cancellation->is_cancelled()) {
            return system_failure(ECANCELED);
        }
        // If the old version is to be kept, it needs a permanent name, such as
        // "plan-replaced1.quvcad". The new file is renamed to this name first. Then the two files
        // exchange their names: the new one is now "plan.quvcad", and the old one
        // "plan-replaced1.quvcad". So the old version never has a temporary name, and isn't deleted
        // as a leftover if the program ends right afterwards.
        is_kept_ = *old && must_keep(place_);
        const KeepRule* names = is_kept_ ? &*options_.keep_rule : nullptr;
        Outcome done = names ? file_.take_name(*names) : Done{};
        if (done) done = file_.change_places(place_, {names, options_.cancellation});
        had_old_file_ = file_.exists();
        is_kept_ &= had_old_file_;
        return done;
    }

    Outcome keep_old() {
        if (is_kept_ || !file_.exists()) return Done{};
        if (must_keep(file_.path())) {
            Outcome named = file_.take_name(*options_.keep_rule);
            is_kept_ = bool(named);
            return named;
        }
        if (!options_.backup) return Done{};
        // If the new file has the same content as the old one, the present backup stays, because it
        // has an earlier version.
        const bool serves_already = ::access(options_.backup->c_str(), F_OK) == 0 &&
                                    have_same_content(file_.path(), place_);
        return serves_already ? Done{} : keep_backup(*options_.backup);
    }
    Outcome keep_backup(const fs::path& backup) {
        if (Outcome moved = file_.change_places(backup, {}); moved) {
            in_backup_ = &file_;
            return moved;
        }
        // The backup may belong on another disk. The old version of the file can't be moved there,
        // so it is copied.
        const auto old = find_present(file_.path());
        if (!old || !*old) return system_failure(ENOENT);
        Outcome done = copy_.link_or_copy(**old);
        if (done) done = copy_.change_places(backup, {});
        if (!done) return done;
        in_backup_ = &copy_;
        return flush_folder(backup);
    }

    void report() const {
        if (!options_.report) return;
        *options_.report = {time_of(placed_.info), placed_.info.st_dev, had_old_file_,
                            is_kept_ ? std::optional(file_.path()) : std::nullopt, lock_};
    }

    /// Undoes the replacement and returns `why`, the reason for that. The old file comes back,
    /// unless another program has replaced the new one meanwhile.
    Failure take_back(Failure why) {
        if (options_.report) *options_.report = {};
        if (in_backup_ && !in_backup_->change_back(*options_.backup)) return why;
        in_backup_ = nullptr;
        if (placed_.is_unchanged() && file_.change_back(place_)) {
            if (placed_.is_at(file_.path())) return why;
            // Another program has saved the file at the last moment, and `file_` now has the
            // version of that program. So the other program's version is moved back to `place_`.
            (void)file_.change_places(place_, {});
        }
        const bool is_safe = bool(keep_old());
        if (is_safe && !is_kept_) return why;
        const fs::path old = file_.release();
        if (is_safe) return why;
        return {message("{}. The previous file is kept as {}", why.reason, old.string())};
    }

    const fs::path place_;
    const ReplaceOptions& options_;
    /// The file beside the one that is replaced. Its content changes each time it exchanges its
    /// name with another file:
    /// - First it is the new version.
    /// - After the exchange with the replaced file, it is the old version.
    /// - If the old version becomes the backup, by an exchange with the previous backup, it is the
    ///   previous backup.
    TemporaryFile file_;
    TemporaryFile copy_;                  // a copy of the old file, for a backup on another disk
    TemporaryFile* in_backup_ = nullptr;  // `file_` or `copy_`, once it has become the backup
    PresentFile placed_;  // path, size and time of the new file, to recognise it later
    FileLock lock_;
    bool had_old_file_ = false;
    bool is_kept_ = false;  // whether the old file is kept as "plan-replaced1.quvcad" or the like
};

}  // namespace

Outcome replace_file(const fs::path& target, std::string_view content,
                     const ReplaceOptions& options) {
    return replace_file(
        target, [content](const TakePiece& take) { take(content); }, options);
}

Outcome replace_file(const fs::path& target, const Content& content,
                     const ReplaceOptions& options) {
    const Result<fs::path> place = follow_links(target);
    if (!place) return place.failure();
    return Replacing(*place, options).run(content);
}

bool only_its_owner_replaces(const fs::path& file) {
    struct stat folder, info;
    if (::stat(folder_of(file).c_str(), &folder) == -1 || ::lstat(file.c_str(), &info) == -1) {
        return false;
    }
    const uid_t self = ::geteuid();
    return (folder.st_mode & S_ISVTX) && self != 0 && self != folder.st_uid && self != info.st_uid;
}

bool forbids_replacement(const fs::path& file) {
    const Result<fs::path> place = follow_links(file);
    struct stat folder;
    if (!place || ::stat(folder_of(*place).c_str(), &folder) == -1) return false;
    if (::faccessat(AT_FDCWD, folder_of(*place).c_str(), W_OK | X_OK, AT_EACCESS) == -1) {
        return true;
    }
    const Result<std::optional<PresentFile>> present = find_present(*place);
    return present && *present && (only_its_owner_replaces(*place) || is_protected(**present));
}

}  // namespace quv::platform
