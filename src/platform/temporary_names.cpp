#include "platform/temporary_names.h"

#include <signal.h>
#include <sys/stat.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/fresh_heap.h"
#include "platform/process.h"
#include "platform/system_call.h"

namespace quv::platform {
namespace {

constexpr std::string_view end_of_names = ".tmp";

std::string start_of_names(const fs::path& target) {
    // How many bytes of the target's name are used. The temporary name adds two numbers, and may
    // have 255 bytes in all.
    constexpr std::size_t longest = 200;
    return message(".{}.", start_of(target.filename().string(), longest));
}

fs::path numbered(const fs::path& target, int maker, std::uint64_t number) {
    return folder_of(target) /
           message("{}{}-{}{}", start_of_names(target), maker, number, end_of_names);
}

bool is_temporary_name(std::string_view name, std::string_view start) {
    if (!name.ends_with(end_of_names)) return false;
    name.remove_suffix(end_of_names.size());
    if (!name.starts_with(start)) return false;
    const std::string_view numbers = name.substr(name.rfind('.') + 1);
    return !numbers.empty() && numbers.find_first_not_of("0123456789-") == numbers.npos;
}

/// Deletes the temporary files that ended processes have left in a folder: those whose name begins
/// with `start`, and for which `is_left` returns true.
template <class Condition>
void remove_if(const fs::path& folder, std::string_view start, const Condition& is_left) {
    // Listing a folder would use the C library's heap. After a crash this may be damaged or locked.
    if (fresh_heap::in_use) return;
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

/// Whether a temporary file is more than a day old, so that no save can still use it. The time of
/// its renaming counts, too: an old file may just have got its temporary name.
bool is_of_yesterday(const struct stat& info) {
    const auto now = std::chrono::system_clock::to_time_t(today());
    return now - std::max(info.st_mtim.tv_sec, info.st_ctim.tv_sec) > 24 * 60 * 60;
}

bool has_maker_ended(std::string_view name) {
    const std::size_t end = name.rfind('-');
    const std::size_t begin = name.rfind('.', end) + 1;
    const auto maker = parse_whole<pid_t>(name.substr(begin, end - begin));
    return maker && *maker > 0 && ::kill(*maker, 0) == -1 && errno == ESRCH;
}

}  // namespace

fs::path folder_of(const fs::path& file) {
    return file.has_parent_path() ? file.parent_path() : fs::path(".");
}

fs::path temporary_name(const fs::path& target) {
    static std::atomic<std::uint64_t> counter{0};
    return numbered(target, process_id(), counter++);
}

fs::path common_name(const fs::path& target, std::size_t number) {
    return numbered(target, 0, number);
}

void remove_leftovers(const fs::path& target) {
    remove_if(folder_of(target), start_of_names(target),
              [](std::string_view, const struct stat& info) { return is_of_yesterday(info); });
}

void remove_temporary_files(const fs::path& target) {
    remove_if(folder_of(target), start_of_names(target),
              [](std::string_view name, const struct stat&) { return has_maker_ended(name); });
}

void remove_temporary_files_in(const fs::path& folder) {
    // A file that is more than a day old is always deleted. The process that made the file may seem
    // to run still, because another process may have the same id now.
    remove_if(folder, ".", [](std::string_view name, const struct stat& info) {
        return has_maker_ended(name) || is_of_yesterday(info);
    });
}

}  // namespace quv::platform
