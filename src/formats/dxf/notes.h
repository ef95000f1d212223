#pragma once

#include <string>

#include "formats/dxf/sections.h"

namespace quv::io_dxf {

class Linetypes;

/// Looks over the objects of a file before they are read: fails when the file
/// is no flat drawing, else gives the sentences about what will be left out, if any.
Result<std::string> survey(const DxfGroups& file, const Sections& sections,
                           const Linetypes& linetypes);

}  // namespace quv::io_dxf
