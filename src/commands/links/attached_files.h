#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// Where attached drawings and linked tables come from, and whether their files have changed
// since.
namespace quv::attached {

/// Size and time of a file as a text; empty when there is none.
std::string stamp_of(const std::filesystem::path& file);
/// Where the block of an attached drawing notes the stamp that its file had when it was read, and
/// the checksum of what was read.
inline constexpr std::string_view stamp_key = "xrefStamp", checksum_key = "xrefChecksum";
/// Where a linked table notes its file and the checksum.
inline constexpr std::string_view table_link = "csvLink", table_checksum = "csvChecksum";

/// Where the file of a block lies. A relative path begins at the folder of the drawing that
/// attaches it.
Result<std::filesystem::path> file_of(const Block& block,
                                      const std::optional<std::filesystem::path>& drawing);

struct NotedFile {
    std::string name;  // of the attached drawing, or of the table's file
    std::filesystem::path path;
    std::string stamp;  // if it has one; else the checksum alone tells
    std::string checksum;
};
/// What the model or a sheet shows, if it has a note and can be found.
std::vector<NotedFile> attached_drawings(const Document& document,
                                         const std::optional<std::filesystem::path>& drawing);
std::vector<NotedFile> linked_tables(const Document& document);
/// The files of plans that attached drawings show as their own files hold them, with the names of
/// these drawings.
std::vector<NotedFile> plans_within_attached(const Document& document,
                                             const std::optional<std::filesystem::path>& drawing);

/// What has become of noted files since. Each is read once, however often it is noted.
class FilesNow {
  public:
    enum class State : std::uint8_t { AsBefore, Changed, Gone };
    /// Copies and synchronised folders change the time alone. A file that can't be reached is as
    /// before.
    State operator()(const NotedFile& noted);

  private:
    std::map<std::filesystem::path, std::string> checksums_;  // empty for what can't be read
};

}  // namespace quv::attached
