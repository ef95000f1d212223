#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "platform/system_call.h"

namespace quv::platform {

Result<std::string> read_file(const fs::path& path) {
    // Without O_NONBLOCK, opening a named pipe would wait for a program that writes to it.
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat info;
    if (!file || ::fstat(file.get(), &info) == -1) return system_failure();
    if (S_ISDIR(info.st_mode)) return system_failure(EISDIR);
    if (!S_ISREG(info.st_mode)) return Failure{"Not a regular file"};

    // The size is only the first guess: a file may grow meanwhile, and files in /proc say that they
    // are empty.
    std::string content(static_cast<std::size_t>(info.st_size) + 1, '\0');
    std::size_t length = 0;
    for (;;) {
        const ssize_t got = ::read(file.get(), content.data() + length, content.size() - length);
        if (got == -1 && errno == EINTR) continue;
        if (got == -1) return system_failure();
        if (got == 0) break;
        length += static_cast<std::size_t>(got);
        if (length == content.size()) content.resize(content.size() * 2 + 4096);
    }
    content.resize(length);
    return content;
}

Result<std::optional<std::string>> read_if_present(const fs::path& path) {
    Result<std::string> content = read_file(path);
    if (content) return std::optional(std::move(*content));
    std::error_code error;
    if (fs::status(path, error).type() == fs::file_type::not_found) {
        return std::optional<std::string>();
    }
    return Failure{content.reason()};
}

std::optional<fs::file_time_type> time_of(const fs::path& file) {
    std::error_code error;
    const fs::file_time_type time = fs::last_write_time(file, error);
    return error ? std::nullopt : std::optional(time);
}

FileLock lock_file(const fs::path& file) {
    auto held = std::make_shared<const Descriptor>(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
    return *held && lock(held->get(), LOCK_EX | LOCK_NB) == 0 ? held : nullptr;
}

bool is_locked(const fs::path& file) {
    const Descriptor held(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    // The lock is shared, because two programs may call this function at the same time. With
    // exclusive locks, each would take the other for a program that works with the file.
    return held && lock(held.get(), LOCK_SH | LOCK_NB) == -1 && errno == EWOULDBLOCK;
}

fs::path settings_folder() {
    const char* base = std::getenv("APPDATA");
    if (!base || !*base) base = std::getenv("HOME");
    if (!base || !*base) return {};
    const fs::path folder = fs::path(base) / "quvCAD";
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    return folder;
}

fs::path temporary_folder() {
    // The default folder is /var/tmp, because the system empties /tmp at every start. Autosaves
    // must survive that.
    const char* wanted = std::getenv("TMPDIR");
    return wanted && *wanted ? wanted : "/var/tmp";
}

namespace {

/// Whether a folder belongs to this user. Also takes away the permissions of all other users.
bool is_own_folder(const fs::path& folder) {
    struct stat info;
    if (::lstat(folder.c_str(), &info) == -1) return false;
    if (!S_ISDIR(info.st_mode) || info.st_uid != ::geteuid()) {
        errno = EACCES;
        return false;
    }
    return (info.st_mode & 0777) == 0700 || ::chmod(folder.c_str(), 0700) == 0;
}

/// Makes a folder, or takes an existing one that belongs to this user. Returns whether that has
/// worked.
bool claim_folder(const fs::path& folder) {
    return (::mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST) && is_own_folder(folder);
}

/// Returns the folder that replaces `wanted` if `wanted` belongs to another user.
fs::path folder_beside(const fs::path& wanted) {
    return wanted.string() + "-" + std::to_string(::geteuid());
}

}  // namespace

Result<fs::path> private_folder(const fs::path& wanted) {
    std::error_code ignored;
    fs::create_directories(wanted.parent_path(), ignored);
    if (claim_folder(wanted)) return wanted;
    const fs::path beside = folder_beside(wanted);
    if (claim_folder(beside)) return beside;
    return system_failure();
}

std::vector<fs::path> private_folders(const fs::path& wanted) {
    std::vector<fs::path> folders{wanted, folder_beside(wanted)};
    std::erase_if(folders, [](const fs::path& folder) { return !is_own_folder(folder); });
    return folders;
}

std::optional<std::uint64_t> disk_of(const fs::path& file) {
    struct stat info;
    if (::stat(file.c_str(), &info) == -1) return {};
    return info.st_dev;
}

bool is_plain_file_in(const fs::path& file, const fs::path& folder) {
    std::error_code error;
    if (!fs::is_regular_file(fs::symlink_status(file, error))) return false;
    const fs::path parent = file.has_parent_path() ? file.parent_path() : fs::path(".");
    return fs::equivalent(parent, folder, error) && !error;
}

void fail_file_operation(int n, std::errc error) {
    error_of_failure = static_cast<int>(error);
    at_held_operation = {};
    operations_until_failure = n;
}

void hold_file_operation(int n, std::function<void()> act) {
    at_held_operation = std::move(act);
    operations_until_failure = n;
}

}  // namespace quv::platform
