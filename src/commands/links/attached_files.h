#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// Finds the files of attached drawings and linked tables, and whether they have changed since they
// were read. A drawing stores for each of them the path, the checksum, and mostly a stamp: the size
// and time of the file.
namespace quv::attached {

/// Returns the stamp of a file: its size and time as a text. Returns an empty text if there is no
/// such file.
std::string stamp_of(const std::filesystem::path& file);
/// Names under which the block of an attached drawing stores the stamp of its file and the SHA-256
/// checksum of the content, both from when the file was read.
inline constexpr std::string_view stamp_key = "xrefStamp", checksum_key = "xrefChecksum";
/// Names under which a linked table stores the path of its file and the checksum of the content.
inline constexpr std::string_view table_link = "csvLink", table_checksum = "csvChecksum";

/// Returns the path of an attached drawing's file. A relative path begins at the folder of
/// `drawing`, the drawing to which it is attached.
Result<std::filesystem::path> file_of(const Block& block,
                                      const std::optional<std::filesystem::path>& drawing);

/// A file as the drawing has noted it when the file was read.
struct NotedFile {
    std::string name;  // name of the attached drawing, or of the table's file
    std::filesystem::path path;
    std::string stamp;  // empty for tables, where only the checksum tells of changes
    std::string checksum;
};
/// Returns the files of the attached drawings that the model or a sheet shows. Leaves out drawings
/// without a stored stamp and those whose path is unknown.
std::vector<NotedFile> attached_drawings(const Document& document,
                                         const std::optional<std::filesystem::path>& drawing);
std::vector<NotedFile> linked_tables(const Document& document);
/// Returns the files of drawings that came with an attached drawing, because its own file attaches
/// them. The name of each is that of the attached drawing.
std::vector<NotedFile> plans_within_attached(const Document& document,
                                             const std::optional<std::filesystem::path>& drawing);

/// Finds out whether noted files have changed since they were read. Reads the content of each file
/// at most once, even if several notes name it.
class FilesNow {
  public:
    enum class State : std::uint8_t { AsBefore, Changed, Gone };
    /// Compares the present file with the note. A file counts as changed only if its content
    /// differs, since copying or synchronising a folder changes the times of files. A file that
    /// can't be read counts as unchanged.
    State operator()(const NotedFile& noted);

  private:
    std::map<std::filesystem::path, std::string> checksums_;  // empty if the file can't be read
};

}  // namespace quv::attached
