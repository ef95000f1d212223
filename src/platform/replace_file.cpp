#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <functional>
#include <optional>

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

/// A name beside the target that no other call and no other process uses.
fs::path temporary_name(const fs::path& target) {
    static std::atomic<std::uint64_t> counter{0};
    constexpr std::size_t longest = 200;  // leaves room for the numbers
    return folder_of(target) / message(".{}.{}-{}.tmp",
                                       start_of(target.filename().string(), longest), process_id(),
                                       counter++);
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
        if (attempt([&] { return ::fsync(file.get()); }) == -1) return system_failure();
        return Done{};
    }

    Outcome move_to_target() const {
        if (attempt([&] { return ::rename(path_.c_str(), target_.c_str()); }) == -1) {
            return system_failure();
        }
        return flush_folder();
    }

  private:
    /// Without this a power cut could take the new name back.
    Outcome flush_folder() const {
        const Descriptor folder(
            attempt([&] { return ::open(folder_of(target_).c_str(), O_RDONLY | O_CLOEXEC); }));
        // A folder may be writable but not readable, and some file systems cannot
        // flush one: neither makes the save a failure.
        if (!folder) return errno == EACCES ? Outcome(Done{}) : Outcome(system_failure());
        if (attempt([&] { return ::fsync(folder.get()); }) == -1 && errno != EINVAL &&
            errno != ENOTSUP) {
            return system_failure();
        }
        return Done{};
    }

    fs::path target_, path_;
};

/// Gives the present file a second name. Where the file system has no such names,
/// or the backup lies on another one, its content is copied.
Outcome keep_backup(const PresentFile& present, const fs::path& backup) {
    TemporaryFile temporary(backup);
    const auto link = [&](const char* path) { return ::link(present.path.c_str(), path); };
    if (temporary.create(link) == -1) {
        const Result<std::string> content = read_file(present.path);
        if (!content) return Failure{content.reason()};
        const auto whole = [&](const TakePiece& take) { take(*content); };
        if (Outcome written = temporary.write(whole, present); !written) return written;
    }
    return temporary.move_to_target();
}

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

    std::optional<PresentFile> old({*place, {}});
    if (::stat(place->c_str(), &old->info) == -1) {
        if (errno != ENOENT) return system_failure();
        old.reset();
    }
    if (old && S_ISDIR(old->info.st_mode)) return system_failure(EISDIR);
    if (old && !S_ISREG(old->info.st_mode)) return Failure{"Not a regular file"};

    TemporaryFile temporary(*place);
    if (Outcome written = temporary.write(content, old); !written) return written;
    if (old && options.backup) {
        if (Outcome kept = keep_backup(*old, *options.backup); !kept) return kept;
    }
    if (old && is_protected(*old)) return system_failure(EACCES);
    return temporary.move_to_target();
}

}  // namespace quv::platform
