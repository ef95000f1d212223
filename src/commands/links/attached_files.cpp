#include "commands/links/attached_files.h"

#include <chrono>

#include "base/text.h"
#include "platform/files.h"

namespace quv::attached {

namespace fs = std::filesystem;

std::string stamp_of(const fs::path& file) {
    const auto time = platform::time_of(file);
    std::error_code error;
    const std::uintmax_t size = fs::file_size(file, error);
    if (!time || error) return {};
    using Nanoseconds = std::chrono::nanoseconds;
    const Nanoseconds since_1970 = fs::file_time_type::clock::to_sys(*time).time_since_epoch();
    const auto seconds = std::chrono::floor<std::chrono::seconds>(since_1970);
    return message("{} {} {}", size, seconds.count(), Nanoseconds(since_1970 - seconds).count());
}

Result<fs::path> file_of(const Block& block, const std::optional<fs::path>& drawing) {
    const auto stored = block.kept.text("xrefPath");
    if (!stored) return Failure{"Missing path. Use ChangePath."};
    const fs::path path = *stored;
    if (path.is_absolute()) return path;
    if (!drawing) return Failure{"Save the host drawing or use ChangePath."};
    return drawing->parent_path() / path;
}

bool NotedFile::has_changed() const {
    const std::string now = stamp_of(path);
    if (now.empty() || now == stamp) return false;
    // Whoever copies a folder to another disk may keep no more than the seconds.
    const auto whole_seconds = [](std::string_view text) {
        return text.substr(0, text.rfind(' '));
    };
    const bool lost_fraction = now.ends_with(" 0") || stamp.ends_with(" 0");
    return !lost_fraction || whole_seconds(now) != whole_seconds(stamp);
}

std::vector<NotedFile> noted_files(const BlockMap& blocks, const std::optional<fs::path>& drawing) {
    std::vector<NotedFile> files;
    for (const BlockMap::Entry& entry : blocks) {
        const auto stamp = entry.block->kept.text(stamp_key);
        if (!stamp || !entry.block->kept.has("xrefPath")) continue;
        const Result<fs::path> file = file_of(*entry.block, drawing);
        if (file) files.push_back({entry.name, *file, std::string(*stamp)});
    }
    return files;
}

}  // namespace quv::attached
