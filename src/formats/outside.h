#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// Loads drawings from outside of the running program: opened and recovered files, templates,
// attached drawings and the clipboard. All of them come through these functions, because nothing in
// them can be trusted.
namespace quv::outside {

/// Returns the file to which a backup belongs: "site.dxf" for "site.dxf.bak" and "site.dxf.bak2".
/// Returns nothing for a file that is no backup.
std::optional<std::filesystem::path> original_of_backup(const std::filesystem::path& file);

enum class Format { Native, Dxf };
/// Returns the format of a file by its extension, or for a backup by the extension of the original.
/// All files but DXF files count as native drawings.
Format format_of(const std::filesystem::path& file);

struct Loaded {
    Document document;
    /// Messages for the user about what an import has left out and what was repaired. Whole
    /// sentences, or empty.
    std::string notes;
};

/// Reads a drawing and repairs it. From then on, the layer of every object exists, and no block
/// contains itself. Removes values that a file must not set, such as the path of the recovery file.
Result<Loaded> load(std::string_view bytes, Format format);

/// Reads a drawing from a file and repairs it. The drawing's name is the one under which it was
/// saved, even if the file has another name now.
Result<Loaded> load_file(const std::filesystem::path& file);

}  // namespace quv::outside
