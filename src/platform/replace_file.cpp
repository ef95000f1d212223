#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>

#include <optional>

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
    return folder_of(target) /
           ("." + target.filename().string().substr(0, longest) + "." +
            std::to_string(process_id()) + "-" + std::to_string(counter++) + ".tmp");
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

    /// Writes and flushes the content. `old`: the file that stands in the target's
    /// place, whose owner and mode stay.
    Outcome write(std::string_view content, const std::optional<struct stat>& old) {
        // Nobody else may read a private drawing while it is being written.
        const mode_t mode = old ? 0600 : 0666;
        const Descriptor file(create([&](const char* path) {
            return ::open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        }));
        if (!file || !write_all(file.get(), content)) return system_failure();
        if (old) {
            // Only the system's administrator can give a file away; others keep theirs.
            [[maybe_unused]] const int given = ::fchown(file.get(), old->st_uid, old->st_gid);
            if (attempt([&] { return ::fchmod(file.get(), old->st_mode & 07777); }) == -1) {
                return system_failure();
            }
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
Outcome keep_backup(const fs::path& target, const fs::path& backup, const struct stat& info) {
    TemporaryFile temporary(backup);
    const auto link = [&](const char* path) { return ::link(target.c_str(), path); };
    if (temporary.create(link) == -1) {
        const Result<std::string> content = read_file(target);
        if (!content) return Failure{content.reason()};
        if (Outcome written = temporary.write(*content, info); !written) return written;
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
bool is_protected(const fs::path& file, const struct stat& info) {
    constexpr mode_t anyone_writes = S_IWUSR | S_IWGRP | S_IWOTH;
    return !(info.st_mode & anyone_writes) ||
           ::faccessat(AT_FDCWD, file.c_str(), W_OK, AT_EACCESS) == -1;
}

}  // namespace

Outcome replace_file(const fs::path& target, std::string_view content,
                     const ReplaceOptions& options) {
    const Result<fs::path> place = follow_links(target);
    if (!place) return Failure{place.reason()};

    std::optional<struct stat> old(std::in_place);
    if (::stat(place->c_str(), &*old) == -1) {
        if (errno != ENOENT) return system_failure();
        old.reset();
    }
    if (old && S_ISDIR(old->st_mode)) return system_failure(EISDIR);
    if (old && !S_ISREG(old->st_mode)) return Failure{"Not a regular file"};

    TemporaryFile temporary(*place);
    if (Outcome written = temporary.write(content, old); !written) return written;
    if (old && options.backup) {
        if (Outcome kept = keep_backup(*place, *options.backup, *old); !kept) return kept;
    }
    if (old && is_protected(*place, *old)) return system_failure(EACCES);
    return temporary.move_to_target();
}

}  // namespace quv::platform
