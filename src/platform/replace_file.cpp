#include <fcntl.h>
#include <signal.h>
#include <stdio.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <functional>
#include <optional>

#include "base/numbers.h"
#include "base/text.h"
#include "platform/files.h"
#include "platform/process.h"
#include "platform/system_call.h"

// How a file is replaced: the new content is written whole and flushed under
// another name in the same folder, then takes the target's place in one step.
namespace quv::platform {
namespace {

fs::path folder_of(const fs::path& file) {
    return file.has_parent_path() ? file.parent_path() : fs::path(".");
}

/// Of the target's name in that of a temporary file: it leaves room for the numbers.
constexpr std::size_t longest_part = 200;

/// Of this target and its backup.
std::string start_of_temporary_names(const fs::path& target) {
    return message(".{}.", start_of(target.filename().string(), longest_part));
}

/// A name beside the target that no other call and no other process uses.
fs::path temporary_name(const fs::path& target) {
    static std::atomic<std::uint64_t> counter{0};
    return folder_of(target) /
           message("{}{}-{}.tmp", start_of_temporary_names(target), process_id(), counter++);
}

bool is_temporary_name(std::string_view name, std::string_view start) {
    constexpr std::string_view end = ".tmp";
    if (!name.ends_with(end)) return false;
    name.remove_suffix(end.size());
    if (!name.starts_with(start)) return false;
    const std::string_view numbers = name.substr(name.rfind('.') + 1);
    return !numbers.empty() && numbers.find_first_not_of("0123456789-") == numbers.npos;
}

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

struct PresentFile {
    fs::path path;
    struct stat info;
};

/// Some file systems have neither modes nor owners. Of a file that we have just made
/// the others refuse nothing.
bool means_no_permissions(int error) {
    return error == EPERM || error == ENOTSUP || error == ENOSYS || error == EINVAL;
}

/// Lets those read and write a new file who may do so with the present one.
Outcome keep_access(int file, const PresentFile& present) {
    const struct stat& info = present.info;
    mode_t mode = info.st_mode & 07777;
    // Only the administrator can give a file away; its group can stay even so.
    const bool group_stays = ::fchown(file, info.st_uid, info.st_gid) == 0 ||
                             ::fchown(file, static_cast<uid_t>(-1), info.st_gid) == 0;
    // Another group may do what everybody may.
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

/// The system gives all that is written within some milliseconds the same time, by which
/// two who save at once would take each other's file for their own.
void tell_apart(int file) {
    timespec times[]{{0, UTIME_OMIT}, {}};
    if (::clock_gettime(CLOCK_REALTIME, &times[1]) == 0) ::futimens(file, times);
}

/// A file beside the target, deleted unless it has taken the target's place.
class TemporaryFile {
  public:
    explicit TemporaryFile(const fs::path& target) : target_(target) {}
    TemporaryFile(const TemporaryFile&) = delete;
    // Also after the move: that does nothing when both are names of one file.
    ~TemporaryFile() { ::unlink(path_.c_str()); }

    /// Makes the file by `make(path)`, under the first name that is free.
    template <class Make>
    int create(const Make& make) {
        for (;;) {
            fs::path path = temporary_name(target_);
            const int result = attempt([&] { return make(path.c_str()); });
            if (result == -1 && errno == EEXIST) continue;
            if (result != -1) path_ = std::move(path);
            return result;
        }
    }

    /// Writes and flushes the content, for those who have access to `old`.
    Outcome write(const std::function<void(const TakePiece&)>& content,
                  const std::optional<PresentFile>& old) {
        // Nobody else may read a private drawing while it is being written.
        const mode_t mode = old ? 0600 : 0666;
        const Descriptor file(create([&](const char* path) {
            return ::open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        }));
        if (!file) return system_failure();
        int error = 0;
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

    /// In one step; the folder is still to be flushed.
    Outcome move_to_target() const {
        if (attempt([&] { return ::rename(path_.c_str(), target_.c_str()); }) == -1) {
            return system_failure();
        }
        return Done{};
    }
    /// The same, but what stood there then has the temporary name, where the system can do that.
    Outcome exchange_with_target() const {
        const auto exchange = [&] {
            return ::renameat2(AT_FDCWD, path_.c_str(), AT_FDCWD, target_.c_str(), RENAME_EXCHANGE);
        };
        if (attempt(exchange) != -1) return Done{};
        const bool can_move = errno == ENOENT || errno == EINVAL || errno == ENOSYS;
        return can_move ? move_to_target() : Outcome(system_failure());
    }
    const fs::path& path() const { return path_; }
    /// It stays where it is.
    fs::path leave() { return std::exchange(path_, {}); }

  private:
    fs::path target_, path_;
};

/// Without this a power cut could take a file's new name back.
Outcome flush_folder(const fs::path& file) {
    const Descriptor folder(
        attempt([&] { return ::open(folder_of(file).c_str(), O_RDONLY | O_CLOEXEC); }));
    // A folder may be writable but not readable, and some file systems cannot
    // flush one: neither makes the save a failure.
    if (!folder) return errno == EACCES ? Outcome(Done{}) : Outcome(system_failure());
    if (attempt([&] { return ::fsync(folder.get()); }) == -1 && errno != EINVAL &&
        errno != ENOTSUP) {
        return system_failure();
    }
    return Done{};
}

/// Hands a file over in pieces; 0 or the error that ended it.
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

/// Where that can't be told, they differ.
bool has_same_content(const PresentFile& present, const fs::path& other) {
    const Descriptor file(::open(other.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat info;
    if (!file || ::fstat(file.get(), &info) == -1) return false;
    if (info.st_size != present.info.st_size) return false;
    bool same = true;
    std::string beside;
    const int error = read_pieces(present.path, [&](std::string_view piece) {
        if (!same) return;
        beside.resize(piece.size());
        const ssize_t got = ::read(file.get(), beside.data(), beside.size());
        same = got == static_cast<ssize_t>(piece.size()) && beside == piece;
    });
    return error == 0 && same;
}

/// Gives the present file a second name. Its content is copied where the file system has no
/// such names or the other one lies elsewhere, and when it belongs to somebody else: in some
/// folders only he could delete that name.
Outcome name_again(const PresentFile& present, TemporaryFile& name) {
    const auto link = [&](const char* path) { return ::link(present.path.c_str(), path); };
    if (present.info.st_uid == ::geteuid() && name.create(link) != -1) return Done{};
    int error = 0;
    const auto copy = [&](const TakePiece& take) { error = read_pieces(present.path, take); };
    const Outcome written = name.write(copy, present);
    return error == 0 ? written : system_failure(error);
}

Outcome keep_backup(const PresentFile& present, const fs::path& backup) {
    TemporaryFile temporary(backup);
    if (Outcome named = name_again(present, temporary); !named) return named;
    if (Outcome moved = temporary.move_to_target(); !moved) return moved;
    return flush_folder(backup);
}

/// The file that somebody may miss, under a name of its own. Given up unless it is released:
/// when the file stays where it is, nobody does.
class KeptFile {
  public:
    KeptFile() = default;
    KeptFile(const KeptFile&) = delete;
    ~KeptFile() { give_up(); }

    Outcome keep(const PresentFile& present, const MissedFile& names) {
        TemporaryFile temporary(names.start);
        if (Outcome named = name_again(present, temporary); !named) return named;
        int result = -1;
        for (std::size_t number = 1; result == -1; ++number) {
            path_ = names.start + std::to_string(number) + names.end;
            result = attempt([&] { return take_free_name(temporary.path(), *path_); });
            if (result == -1 && errno != EEXIST) {
                path_.reset();
                return system_failure();
            }
        }
        return flush_folder(*path_);
    }
    void give_up() {
        if (path_) ::unlink(path_->c_str());
        path_.reset();
    }
    std::optional<fs::path> release() { return std::exchange(path_, std::nullopt); }

  private:
    /// Unlike a move, this never replaces what has the name.
    static int take_free_name(const fs::path& file, const fs::path& name) {
        if (::link(file.c_str(), name.c_str()) == 0) return 0;
        if (errno == EEXIST) return -1;
        // Where no file has two names, an empty one holds it until then.
        const Descriptor held(::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
        return held ? ::rename(file.c_str(), name.c_str()) : -1;
    }

    std::optional<fs::path> path_;
};

/// Where the file really lies: a link stays one, and its target is replaced.
Result<fs::path> follow_links(fs::path path) {
    constexpr int most_links = 40;
    for (int i = 0; i < most_links; ++i) {
        std::error_code error;
        const fs::path next = fs::read_symlink(path, error);
        if (error) return path;
        path = folder_of(path) / next;  // an absolute one replaces the folder
    }
    return system_failure(ELOOP);
}

/// The administrator may write everything, but a file without any write
/// permission was protected on purpose.
bool is_protected(const PresentFile& file) {
    constexpr mode_t anyone_writes = S_IWUSR | S_IWGRP | S_IWOTH;
    return !(file.info.st_mode & anyone_writes) ||
           ::faccessat(AT_FDCWD, file.path.c_str(), W_OK, AT_EACCESS) == -1;
}

/// What stands there, if anything does.
Result<std::optional<PresentFile>> find_present(const fs::path& place) {
    PresentFile present{place, {}};
    if (::stat(place.c_str(), &present.info) == -1) {
        if (errno != ENOENT) return system_failure();
        return std::optional<PresentFile>();
    }
    if (S_ISDIR(present.info.st_mode)) return system_failure(EISDIR);
    if (!S_ISREG(present.info.st_mode)) return Failure{"Not a regular file"};
    return std::optional(std::move(present));
}

fs::file_time_type time_of(const struct stat& file) {
    const std::chrono::nanoseconds since_1970 =
        std::chrono::seconds(file.st_mtim.tv_sec) + std::chrono::nanoseconds(file.st_mtim.tv_nsec);
    return fs::file_time_type::clock::from_sys(
        std::chrono::sys_time<std::chrono::nanoseconds>(since_1970));
}

Outcome keep_old_file(const PresentFile& old, const ReplaceOptions& options, KeptFile& missed) {
    if (options.missed && options.missed->is_missed(time_of(old.info))) {
        if (Outcome kept = missed.keep(old, *options.missed); !kept) return kept;
    }
    return options.backup ? keep_backup(old, *options.backup) : Done{};
}

/// Whoever saves twice in a row keeps the backup from before the first time.
bool serves_already(const fs::path& backup, const PresentFile& old, const fs::path& replacement) {
    return ::access(backup.c_str(), F_OK) == 0 && has_same_content(old, replacement);
}

bool is_same(const struct stat& a, const struct stat& b) {
    return a.st_ino == b.st_ino && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
           a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

/// Nobody has replaced it since.
bool still_stands(const PresentFile& file) {
    struct stat now;
    return ::stat(file.path.c_str(), &now) == 0 && is_same(now, file.info);
}

/// What was replaced, when that is not the file that was kept: somebody has saved in the very
/// last moment.
std::optional<PresentFile> late_file(const fs::path& replaced,
                                     const std::optional<PresentFile>& kept) {
    PresentFile late{replaced, {}};
    if (::stat(replaced.c_str(), &late.info) == -1) return {};
    if (kept && is_same(late.info, kept->info)) return {};
    return late;
}

/// Deletes temporary files that nobody writes any more.
template <class Condition>
void remove_temporary_files_if(const fs::path& folder, std::string_view start,
                               const Condition& is_left) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        struct stat info;
        if (is_temporary_name(name, start) && ::lstat(entry->path().c_str(), &info) == 0 &&
            S_ISREG(info.st_mode) && is_left(name, info)) {
            ::unlink(entry->path().c_str());
        }
    }
}

/// No file is written for so long.
constexpr time_t day = 24 * 60 * 60;

/// Temporary files of replacements that were killed. Their process can't be asked: it may run
/// on another machine.
void remove_leftovers(const fs::path& target) {
    struct stat own;
    if (::stat(target.c_str(), &own) == -1) return;
    const auto is_left = [&](std::string_view, const struct stat& info) {
        // A second name of a file may be a backup that is being made just now.
        return info.st_nlink == 1 && own.st_mtim.tv_sec - info.st_mtim.tv_sec > day;
    };
    remove_temporary_files_if(folder_of(target), start_of_temporary_names(target), is_left);
}

/// "….4120-0.tmp" was made by the process 4120.
bool has_maker_ended(std::string_view temporary_name) {
    const std::size_t end = temporary_name.rfind('-');
    const std::size_t begin = temporary_name.rfind('.', end) + 1;
    const auto maker = parse_whole<pid_t>(temporary_name.substr(begin, end - begin));
    return maker && *maker > 0 && ::kill(*maker, 0) == -1 && errno == ESRCH;
}

/// The old file gets its name back, unless somebody has replaced the new one since. Whether it has.
bool take_back(const PresentFile& placed, const std::optional<PresentFile>& old,
               const TemporaryFile& replaced, const ReplaceOptions& options) {
    if (!still_stands(placed)) return false;
    if (!old) return ::unlink(placed.path.c_str()) == 0;
    if (::access(replaced.path().c_str(), F_OK) == 0) {
        if (!replaced.exchange_with_target()) return false;
        if (!late_file(replaced.path(), placed)) return true;
        (void)replaced.exchange_with_target();  // somebody has saved in the very last moment
        return false;
    }
    if (!options.backup) return false;
    TemporaryFile again(placed.path);
    return name_again({*options.backup, old->info}, again) && again.move_to_target();
}

}  // namespace

Outcome replace_file(const fs::path& target, std::string_view content,
                     const ReplaceOptions& options) {
    return replace_file(
        target, [content](const TakePiece& take) { take(content); }, options);
}

Outcome replace_file(const fs::path& target, const std::function<void(const TakePiece&)>& content,
                     const ReplaceOptions& options) {
    const Result<fs::path> place = follow_links(target);
    if (!place) return Failure{place.reason()};
    Result<std::optional<PresentFile>> old = find_present(*place);
    if (!old) return Failure{old.reason()};
    TemporaryFile temporary(*place);
    if (Outcome written = temporary.write(content, *old); !written) return written;
    const auto is_cancelled = [&] {
        return options.cancellation && options.cancellation->is_cancelled();
    };
    if (is_cancelled()) return system_failure(ECANCELED);

    // Others may have replaced the file meanwhile, and may do so while it is being kept.
    KeptFile missed;
    ReplaceOptions wanted = options;
    do {
        missed.give_up();
        old = find_present(*place);
        if (!old) return Failure{old.reason()};
        if (!*old) break;
        wanted.backup = options.backup;
        if (wanted.backup && serves_already(*wanted.backup, **old, temporary.path())) {
            wanted.backup.reset();
        }
        if (Outcome kept = keep_old_file(**old, wanted, missed); !kept) return kept;
        if (is_protected(**old)) return system_failure(EACCES);
    } while (!still_stands(**old));

    if (is_cancelled()) return system_failure(ECANCELED);
    PresentFile placed{*place, {}};
    if (::stat(temporary.path().c_str(), &placed.info) == -1) return system_failure();
    const FileLock lock = options.locks ? lock_file(temporary.path()) : nullptr;
    if (Outcome moved = temporary.exchange_with_target(); !moved) return moved;
    const auto late = late_file(temporary.path(), *old);
    if (late) {
        missed.give_up();
        wanted.backup = options.backup;
        if (Outcome kept = keep_old_file(*late, wanted, missed); !kept) {
            if (temporary.exchange_with_target()) return kept;  // it is back again
            return Failure{message("{}. The file that was there is now {}", kept.reason(),
                                   temporary.leave().string())};
        }
    }
    remove_leftovers(*place);
    const Outcome flushed = flush_folder(*place);
    // Somebody may have lost his patience at any of these steps.
    if (options.cancellation && !options.cancellation->complete()) {
        // What was kept may be all that is left of the old file.
        if (!take_back(placed, late ? late : *old, temporary, wanted)) (void)missed.release();
        return system_failure(ECANCELED);
    }
    const Replacement done{time_of(placed.info), placed.info.st_dev, *old || late, missed.release(),
                           lock};
    if (options.report) *options.report = done;
    return flushed;
}

void remove_temporary_files(const fs::path& target) {
    const auto is_left = [](std::string_view name, const struct stat&) {
        return has_maker_ended(name);
    };
    remove_temporary_files_if(folder_of(target), start_of_temporary_names(target), is_left);
}

void remove_temporary_files_in(const fs::path& folder) {
    const auto is_left = [now = ::time(nullptr)](std::string_view name, const struct stat& info) {
        // Another process may have the number of an ended one.
        return has_maker_ended(name) || now - info.st_mtim.tv_sec > day;
    };
    remove_temporary_files_if(folder, ".", is_left);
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
