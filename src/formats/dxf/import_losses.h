#pragma once

#include <string>

#include "formats/dxf/sections.h"
#include "model/document.h"

namespace quv::io_dxf {

class Linetypes;

/// Checks the objects of a DXF file before they are read. Fails if the drawing isn't flat or has an
/// array with too many items. Otherwise returns sentences for the user about what the import leaves
/// out or replaces. The text is empty if nothing is lost.
Result<std::string> survey(const DxfGroups& file, const Sections& sections,
                           const Linetypes& linetypes);

/// Returns sentences for the user about attached drawings that the file names but doesn't contain,
/// and about clipped references. Returns an empty text if there are none.
std::string note_on_attached(const DxfGroups& file, const Sections& sections,
                             const Document& drawing);

}  // namespace quv::io_dxf
