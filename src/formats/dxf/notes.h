#pragma once

#include <optional>
#include <string>

#include "formats/dxf/sections.h"

namespace quv::io_dxf {

/// Looks over the objects of a file before they are read: fails when the file
/// is no flat drawing, else gives the sentence about what will be left out.
Result<std::optional<std::string>> survey(const DxfGroups& file, const Sections& sections);

}  // namespace quv::io_dxf
