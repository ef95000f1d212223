#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// Where attached drawings come from, and whether their files have changed since.
namespace quv::attached {

/// Size and time of a file as a text; empty when there is none.
std::string stamp_of(const std::filesystem::path& file);
/// Where the block of an attached drawing notes the stamp that its file had when it was read.
inline constexpr std::string_view stamp_key = "xrefStamp";

/// Where the file of a block lies. A relative path begins at the folder of the drawing that
/// attaches it.
Result<std::filesystem::path> file_of(const Block& block,
                                      const std::optional<std::filesystem::path>& drawing);

struct NotedFile {
    std::string name;  // of the block
    std::filesystem::path path;
    std::string stamp;

    /// A file that is gone, or can't be reached, hasn't changed.
    bool has_changed() const;
};
/// Those that have a note and can be found.
std::vector<NotedFile> noted_files(const BlockMap& blocks,
                                   const std::optional<std::filesystem::path>& drawing);

}  // namespace quv::attached
