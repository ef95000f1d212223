#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// Reads and writes DXF files, by which drafting programs exchange drawings.
namespace quv::io_dxf {

/// The entry of `Document::kept` with sentences for the user about what the import of a DXF file
/// left out or changed. It is missing when nothing was lost.
inline constexpr std::string_view import_warnings_key = "_quvImportWarnings";

/// Returns the drawing in a DXF file, text or binary, of any release. The drawing from a damaged
/// file may be invalid: a block may contain itself. Other code calls `outside::load`, which repairs
/// the drawing.
Result<Document> read_dxf(std::string_view bytes);

/// Returns the drawing as a DXF text file of release 12, with model space and blocks but without
/// layouts. The bytes are Latin-1, not UTF-8.
std::string write_dxf_r12(const Document& document);
/// Writes the drawing as a DXF file of release 12 and passes the text to `take` piece by piece. The
/// whole text of a large drawing may not fit into memory.
void write_dxf_r12(const Document& document, const std::function<void(std::string_view)>& take);

/// Whether a DXF file was written by this program. Reads only the first lines of the file.
bool is_own_export(const std::filesystem::path& file);
/// Whether the text of a DXF file was written by this program.
bool begins_as_ours(std::string_view text);

/// Whether an export turns hatch patterns of the drawing into fills. It does so with the largest
/// ones if all patterns together have too many lines.
bool simplifies_hatches(const Document& document);

/// Returns a question for the user that lists what an export to release 12 would lose, such as
/// layouts. Returns nothing if nothing would be lost.
std::optional<std::string> export_loss_notice(const Document& document);

}  // namespace quv::io_dxf
