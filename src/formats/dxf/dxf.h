#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// The exchange of drawings as DXF files.
namespace quv::io_dxf {

/// Where a drawing keeps the sentence about what its import left out: a text
/// among `Document::kept`, absent when nothing was lost.
inline constexpr std::string_view import_warnings_key = "_quvImportWarnings";

/// Reads a whole file, text or binary, of any release. The drawing comes as the
/// file describes it: callers take it through `outside.h`, which repairs what
/// must not come from outside, and give it its name.
Result<Document> read_dxf(std::string_view bytes);

/// The bytes of a text file of release 12: model space and blocks. They are
/// Latin-1, not UTF-8.
std::string write_dxf_r12(const Document& document);
/// The same in pieces, for a file: large fills become very long texts.
void write_dxf_r12(const Document& document, const std::function<void(std::string_view)>& take);

/// Whether a file is such an export of ours.
bool is_own_export(const std::filesystem::path& file);
bool begins_as_ours(std::string_view text);

/// Whether hatches with too many lines for such a file become fills there.
bool simplifies_hatches(const Document& document);

/// What such a file would lose, as a question to the user; nothing when it
/// loses nothing.
std::optional<std::string> export_loss_notice(const Document& document);

}  // namespace quv::io_dxf
