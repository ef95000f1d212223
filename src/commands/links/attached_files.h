#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/document.h"

// Finds the files of attached drawings and linked tables, and whether these files have changed
// since they were read. The drawing stores the path and the checksum of each file. For an attached
// drawing, it also stores a stamp, which is the size and time of the file.
namespace quv::attached {

/// Returns the stamp of a file, which is a text with its size and time. Returns an empty text if
/// there is no such file.
std::string stamp_of(const std::filesystem::path& file);
/// Names under which the block of an attached drawing stores two texts about its file: the stamp,
/// which is the size and time of the file, and the SHA-256 checksum of its content. Both are from
/// the time when the file was read.
inline constexpr std::string_view stamp_key = "xrefStamp", checksum_key = "xrefChecksum";
/// Names under which a linked table stores the path of its file, and the checksum of the file's
/// content.
inline constexpr std::string_view table_link = "csvLink", table_checksum = "csvChecksum";

/// Returns the path of the file from which an attached drawing was read. A relative path begins at
/// the folder of `drawing`, the file to which the drawing is attached.
Result<std::filesystem::path> file_of(const Block& block,
                                      const std::optional<std::filesystem::path>& drawing);

/// A file that an attached drawing or a linked table uses. Its size, time and checksum are from the
/// moment when the file was read.
struct NotedFile {
    std::string name;  // name of the attached drawing, or of the table's file
    std::filesystem::path path;
    std::string stamp;  // size and time of the file; linked tables don't store them
    std::string checksum;
};
/// Returns the files of the attached drawings that are used in the model or on a sheet. Leaves out
/// drawings whose path is unknown, and drawings that have not stored the size and time of their
/// file.
std::vector<NotedFile> attached_drawings(const Document& document,
                                         const std::optional<std::filesystem::path>& drawing);
std::vector<NotedFile> linked_tables(const Document& document);
/// Returns the files of nested attached drawings. For example, if "house" is attached to "plan",
/// and "plan" to this drawing, returns the file of "house". `NotedFile::name` is then "plan", the
/// name of the outer attached drawing.
std::vector<NotedFile> nested_attached_drawings(
    const Document& document, const std::optional<std::filesystem::path>& drawing);

/// Finds out whether files have changed since they were read. Reads the content of each file at
/// most once, even if several drawings or tables use the file.
class FilesNow {
  public:
    enum class State : std::uint8_t { AsBefore, Changed, Gone };
    /// Compares a file on the disk with its stored size, time and checksum. The file counts as
    /// changed only if its content differs, because copying or synchronising a folder changes the
    /// times of files. A file that can't be read counts as unchanged.
    State operator()(const NotedFile& noted);

  private:
    std::map<std::filesystem::path, std::string> checksums_;  // empty texts for unreadable files
};

}  // namespace quv::attached
