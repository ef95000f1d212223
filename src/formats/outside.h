#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// The one way by which a drawing comes into the program, whoever it is from: an
// opened or recovered file, a template, a reference, the clipboard. Nothing in it
// is trusted.
namespace quv::outside {

/// "site.dxf" for its backup "site.dxf.bak", or "site.dxf.bak2"; nothing for other files.
std::optional<std::filesystem::path> original_of_backup(const std::filesystem::path& file);

enum class Format { Native, Dxf };
/// DXF by its extension, also of a backup; everything else is taken for a native drawing.
Format format_of(const std::filesystem::path& file);

struct Loaded {
    Document document;
    /// What the user should know: what an import left out, what was repaired.
    /// Whole sentences, or empty.
    std::string notes;
};

/// Reads a drawing, drops what only this program may say about a drawing, and
/// repairs its references, so that every layer exists and no block contains itself.
Result<Loaded> load(std::string_view bytes, Format format);

/// Likewise from a file. The drawing still has the name under which it was written.
Result<Loaded> load_file(const std::filesystem::path& file);

}  // namespace quv::outside
