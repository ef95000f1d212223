#include "commands/links/attached_files.h"

#include <algorithm>
#include <chrono>

#include "base/text.h"
#include "model/every_entity.h"
#include "platform/digest.h"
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
    const Result<std::string> content = platform::read_file(path);
    return content && platform::sha256(*content) != checksum;
}

std::vector<NotedFile> attached_drawings(const BlockMap& blocks,
                                         const std::optional<fs::path>& drawing) {
    std::vector<NotedFile> files;
    for (const BlockMap::Entry& entry : blocks) {
        const auto stamp = entry.block->kept.text(stamp_key);
        if (!stamp || !entry.block->kept.has("xrefPath")) continue;
        const Result<fs::path> file = file_of(*entry.block, drawing);
        const std::string_view checksum = entry.block->kept.text(checksum_key).value_or("");
        if (file) {
            files.push_back({entry.name, *file, std::string(*stamp), std::string(checksum)});
        }
    }
    return files;
}

std::vector<NotedFile> linked_tables(const Document& document) {
    using Files = std::vector<NotedFile>;
    const auto look = [](const Entity& entity, const EntityRun&, Files& found) {
        if (entity.kind() != GeomKind::Table) return;
        const auto link = entity.props.text(table_link);
        const auto checksum = entity.props.text(table_checksum);
        if (!link || !checksum) return;
        const fs::path file = *link;
        found.push_back({file.filename().string(), file, {}, std::string(*checksum)});
    };
    Files files;
    for (Files& some : look_through<Files>(own_entity_runs(document), look)) {
        std::ranges::move(some, std::back_inserter(files));
    }
    return files;
}

}  // namespace quv::attached
