#include "platform/temporary_file.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/file.h>
#include <sys/xattr.h>

#include <thread>

#include "platform/clock.h"
#include "platform/system_call.h"
#include "platform/temporary_names.h"

// temporary_file.h tells how a save exchanges the names of two files in one step. Many network
// disks can't do that. There `TemporaryFile::replace` takes more steps:
//
// 1. The old version gets a second name, by a hard link or a copy.
// 2. The program takes a lock (`ReplaceLock`). Every running quvCAD needs this lock to replace the
//    file. Then the program checks that the old version is still at the path of the file. If not,
//    it begins again.
// 3. It moves the new version to this path, which replaces the old version.
//
// An example:
//
//                   plan.quvcad   .plan.quvcad.4120-0.tmp   .plan.quvcad.4120-1.tmp
//   after `write`   version 1     version 2                 -
//   after step 1    version 1     version 2                 version 1
//   after step 3    version 2     -                         version 1
//
// Without the lock, another program could save its own version between the check of step 2 and the
// move of step 3. That version would be lost. On disks that don't support locks, this can still
// happen.
//
// A network disk may also report an error although it has done what it was told. So after an error,
// the code doesn't trust the report, but checks which file is where.
namespace quv::platform {
namespace {

bool write_all(int file, std::string_view content) {
    constexpr std::size_t most_at_once = 1 << 30;
    while (!content.empty()) {
        const int written = attempt(
            [&] { return ::write(file, content.data(), std::min(content.size(), most_at_once)); });
        if (written == -1) return false;
        content.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

/// Whether an error of `fchmod` means that the file system doesn't support permissions.
bool means_no_permissions(int error) {
    return error == EPERM || error == ENOTSUP || error == ENOSYS || error == EINVAL;
}

/// Gives a new file the owner, the group and the permissions of the file that it replaces, as far
/// as possible.
Outcome keep_access(int file, const PresentFile& present) {
    const struct stat& info = present.info;
    mode_t mode = info.st_mode & 07777;
    // Only the administrator can give a file to another owner. Other users can often set its group.
    const bool group_stays = ::fchown(file, info.st_uid, info.st_gid) == 0 ||
                             ::fchown(file, static_cast<uid_t>(-1), info.st_gid) == 0;
    // If the new file belongs to another group than the old one, this group gets only the
    // permissions that all users have.
    if (!group_stays) mode = (mode & ~S_IRWXG) | (mode & S_IRWXO) << 3;

    constexpr const char* list = "system.posix_acl_access";
    char entries[4096];
    const ssize_t size = ::getxattr(present.path.c_str(), list, entries, sizeof entries);
    if (size > 0 && group_stays) ::fsetxattr(file, list, entries, static_cast<size_t>(size), 0);

    if (attempt([&] { return ::fchmod(file, mode); }) == -1 && !means_no_permissions(errno)) {
        return system_failure();
    }
    return Done{};
}

/// Sets the time of change of a file to the exact present time. Otherwise two files that are
/// written within some milliseconds could get the same time, and be mistaken for one another.
void tell_apart(int file) {
    timespec times[]{{0, UTIME_OMIT}, {}};
    if (::clock_gettime(CLOCK_REALTIME, &times[1]) == 0) ::futimens(file, times);
}

// --- names ---------------------------------------------------------------------

/// Whether an error of `move` means that the disk doesn't support this kind of move.
bool means_unable(int error) { return error == EINVAL || error == ENOSYS || error == ENOTSUP; }

/// Renames a file. `how` is 0 or a flag of `renameat2`, such as RENAME_EXCHANGE. Returns 0 or the
/// number of the error.
int move(const fs::path& from, const fs::path& to, unsigned how) {
    const auto rename = [&] {
        if (how == 0 || disks_can.exchange) {
            return ::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), how);
        }
        errno = EINVAL;
        return -1;
    };
    return attempt(rename) == -1 ? errno : 0;
}

/// Gives a file a second name, by a hard link. Returns 0 or the number of the error.
int link(const fs::path& from, const fs::path& to) {
    const auto link = [&] {
        if (disks_can.link) return ::link(from.c_str(), to.c_str());
        errno = EPERM;
        return -1;
    };
    return attempt(link) == -1 ? errno : 0;
}

/// Returns 0 if there is a file with this name, and ENOENT if there is none. Any other error leaves
/// open whether the file exists.
int look_at(const fs::path& name) {
    struct stat taken;
    return attempt([&] { return ::lstat(name.c_str(), &taken); }) == -1 ? errno : 0;
}

/// Renames a file, but never replaces another one. Returns 0 after success, and EEXIST if there is
/// already a file with the new name.
///
/// On a few disks, this function can only check beforehand whether the new name is free. If another
/// program creates a file with this name right after the check, that file is lost.
int move_to_free_name(const fs::path& from, const fs::path& to) {
    const int error = move(from, to, RENAME_NOREPLACE);
    if (!means_unable(error)) return error;
    const int linked = link(from, to);
    if (linked == 0) ::unlink(from.c_str());
    if (linked == 0 || linked == EEXIST) return linked;
    const int found = look_at(to);
    if (found == 0) return EEXIST;
    return found == ENOENT ? move(from, to, 0) : found;
}

/// A lock that keeps two running quvCADs from replacing the same file at the same time. It is only
/// needed on disks that can't exchange the names of two files. If the disk doesn't support locks,
/// this class has no effect.
class ReplaceLock {
  public:
    explicit ReplaceLock(const fs::path& place) : name_(common_name(place, 0)) {}
    ReplaceLock(const ReplaceLock&) = delete;
    ~ReplaceLock() {
        if (held_) ::unlink(name_.c_str());
    }
    /// Waits for the lock. Returns false if another program still holds it after `longest_wait`.
    /// Returns true without a lock if the disk doesn't support locks.
    bool wait() {
        constexpr std::chrono::milliseconds pause(1);
        for (auto waited = pause; waited <= longest_wait; waited += pause) {
            held_ = Descriptor(::open(name_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
            if (!held_) return true;
            ::fchmod(held_.get(), 0666);  // other users must be able to lock the file, too
            const bool is_locked = lock(held_.get(), LOCK_EX | LOCK_NB) == 0;
            if (!is_locked && errno != EWOULDBLOCK) return true;
            // The lock only counts if the lock file still exists. Another program may just have
            // deleted it.
            if (is_locked && has_name()) return true;
            held_ = Descriptor();
            if (!is_locked) std::this_thread::sleep_for(pause);
        }
        return false;
    }

  private:
    bool has_name() const {
        struct stat named, own;
        return ::stat(name_.c_str(), &named) == 0 && ::fstat(held_.get(), &own) == 0 &&
               named.st_ino == own.st_ino;
    }
    fs::path name_;
    Descriptor held_;
};

/// Reads a file and passes it to `take` in pieces of one megabyte. Returns 0 or the number of the
/// error.
int read_pieces(const fs::path& path, const TakePiece& take) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return errno;
    std::string piece(1 << 20, '\0');
    for (;;) {
        const ssize_t got = ::read(file.get(), piece.data(), piece.size());
        if (got == -1 && errno == EINTR) continue;
        if (got <= 0) return got == 0 ? 0 : errno;
        take(std::string_view(piece).substr(0, static_cast<std::size_t>(got)));
    }
}

/// Whether two files have the same size and time of change. A copy that `link_or_copy` has made
/// also has the time of the original.
bool is_same(const struct stat& a, const struct stat& b) {
    return a.st_size == b.st_size && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
           a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

}  // namespace

Result<std::optional<PresentFile>> find_present(const fs::path& place) {
    PresentFile present{place, {}};
    if (::lstat(place.c_str(), &present.info) == -1) {
        if (errno != ENOENT) return system_failure();
        return std::optional<PresentFile>();
    }
    if (S_ISDIR(present.info.st_mode)) return system_failure(EISDIR);
    if (!S_ISREG(present.info.st_mode) && !S_ISLNK(present.info.st_mode)) {
        return Failure{"Not a regular file"};
    }
    return std::optional(std::move(present));
}

bool PresentFile::is_at(const fs::path& place) const {
    struct stat now;
    return ::lstat(place.c_str(), &now) == 0 && is_same(now, info);
}

bool have_same_content(const fs::path& a, const fs::path& b) {
    const Descriptor file(::open(b.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat first, second;
    if (!file || ::fstat(file.get(), &second) == -1) return false;
    if (::stat(a.c_str(), &first) == -1 || first.st_size != second.st_size) return false;
    bool same = true;
    std::string beside;
    const int error = read_pieces(a, [&](std::string_view piece) {
        if (!same) return;
        beside.resize(piece.size());
        const ssize_t got = ::read(file.get(), beside.data(), beside.size());
        same = got == static_cast<ssize_t>(piece.size()) && beside == piece;
    });
    return error == 0 && same;
}

TemporaryFile::~TemporaryFile() {
    if (exists()) ::unlink(path_.c_str());
}

/// Calls `make(path)` with one temporary name after another, until it finds a name that is free.
/// Returns 0 or the number of the error.
template <class Make>
int TemporaryFile::create(const Make& make) {
    for (;;) {
        fs::path path = temporary_name(place_);
        const int error = make(path);
        if (error == EEXIST) continue;
        if (error == 0) path_ = std::move(path);
        return error;
    }
}

Outcome TemporaryFile::write(const Content& content, const std::optional<PresentFile>& old) {
    // A file that replaces an old one gets the permissions of the old file at the end
    // (`keep_access`). Until then, only this user can read the new file.
    const mode_t mode = old ? 0600 : 0666;
    Descriptor file;
    int error = create([&](const fs::path& path) {
        file = Descriptor(attempt(
            [&] { return ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode); }));
        return file ? 0 : errno;
    });
    if (error != 0) return system_failure(error);
    content([&](std::string_view piece) {
        if (error == 0 && !write_all(file.get(), piece)) error = errno;
    });
    if (error != 0) return system_failure(error);
    if (old) {
        if (Outcome kept = keep_access(file.get(), *old); !kept) return kept;
    }
    tell_apart(file.get());
    if (attempt([&] { return ::fsync(file.get()); }) == -1) return system_failure();
    return Done{};
}

Outcome TemporaryFile::link_or_copy(const PresentFile& present) {
    const auto name_again = [&](const fs::path& path) { return link(present.path, path); };
    // A file of another user is copied, not linked. In some folders, only that user could delete
    // the link.
    if (present.info.st_uid == ::geteuid() && create(name_again) == 0) return Done{};
    int error = 0;
    const auto copy = [&](const TakePiece& take) { error = read_pieces(present.path, take); };
    const Outcome written = write(copy, present);
    if (error != 0) return system_failure(error);
    const timespec times[]{{0, UTIME_OMIT}, present.info.st_mtim};
    if (written) ::utimensat(AT_FDCWD, path_.c_str(), times, 0);
    return written;
}

Outcome TemporaryFile::take_name(const KeepRule& names) {
    for (std::size_t number = 1;; ++number) {
        fs::path name = names.start + std::to_string(number) + names.end;
        if (name == path_) return Done{};
        // The file `claim` keeps other programs from taking the same name at the same time.
        const fs::path claim = common_name(place_, number);
        const Descriptor claimed(
            ::open(claim.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
        if (!claimed && errno == EEXIST) continue;
        const int error = move_to_free_name(path_, name);
        if (claimed) ::unlink(claim.c_str());
        if (error == EEXIST) continue;
        if (error != 0) return system_failure(error);
        path_ = std::move(name);
        return Done{};
    }
}

Outcome TemporaryFile::change_places(const fs::path& place, const Exchange& how) {
    while (::access(path_.c_str(), F_OK) == 0) {
        const Result<std::optional<PresentFile>> present = find_present(place);
        if (!present) return Failure{present.reason()};
        const int error =
            *present ? move(path_, place, RENAME_EXCHANGE) : move_to_free_name(path_, place);
        // The disk may report an error although it has exchanged the names of the two files. In
        // this case, the old file has the temporary name now.
        if (error == 0 || (*present && (*present)->is_at(path_))) {
            if (!*present) release();
            return Done{};
        }
        if (*present && means_unable(error)) {
            if (std::optional<Outcome> replaced = replace(**present, how)) return *replaced;
        } else if (error != ENOENT && error != EEXIST) {
            return system_failure(error);
        }
        // Another program has just created or removed the file at `place`, so this function tries
        // again.
    }
    return system_failure();
}

/// Replaces a file on a disk that can't exchange the names of two files. Returns nothing if another
/// program has replaced the file meanwhile. The caller then tries again.
std::optional<Outcome> TemporaryFile::replace(const PresentFile& present, const Exchange& how) {
    TemporaryFile old(place_);
    Outcome kept = old.link_or_copy(present);
    if (kept && how.names) kept = old.take_name(*how.names);
    if (!kept) return present.is_unchanged() ? std::optional(kept) : std::nullopt;
    ReplaceLock replace_lock(present.path);
    if (!replace_lock.wait())
        return Failure{"Another program is replacing this file. Try again in a moment"};
    if (!present.is_unchanged()) return {};
    if (how.cancellation && how.cancellation->is_cancelled()) return system_failure(ECANCELED);
    const int error = move(path_, present.path, 0);
    if (error != 0) {
        if (present.is_unchanged()) return system_failure(error);
        // The disk reports an error, but the old file is gone. If the new file has left its
        // temporary path, it was moved in spite of the error, and the save goes on. Otherwise the
        // save fails, and `old` keeps the copy of the old file.
        const int found = look_at(path_);
        if (found != ENOENT) {
            old.release();
            return system_failure(error);
        }
    }
    path_ = old.release();
    // An earlier name, such as "plan-replaced1.quvcad", may be free again now.
    if (how.names) (void)take_name(*how.names);
    return Done{};
}

Outcome TemporaryFile::change_back(const fs::path& place) {
    if (exists()) return change_places(place, {});
    const int error = create([&](const fs::path& path) { return move_to_free_name(place, path); });
    if (error != 0) return system_failure(error);
    return Done{};
}

}  // namespace quv::platform
