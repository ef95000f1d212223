#pragma once

#include <string>

#include "formats/dxf/sections.h"
#include "model/document.h"

namespace quv::io_dxf {

class Linetypes;

/// Looks over the objects of a file before they are read: fails when the file
/// is no flat drawing, else gives the sentences about what will be left out, if any.
Result<std::string> survey(const DxfGroups& file, const Sections& sections,
                           const Linetypes& linetypes);

/// Sentences about attached drawings, which lie in files of their own. Empty when all is there.
std::string note_on_attached(const DxfGroups& file, const Sections& sections,
                             const Document& drawing);

}  // namespace quv::io_dxf
