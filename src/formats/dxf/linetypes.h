#pragma once

#include "formats/dxf/sections.h"
#include "formats/dxf/tables.h"

namespace quv::io_dxf {

/// The linetypes of a DXF file. Each of them is replaced by a built-in linetype with a similar
/// name. If no built-in linetype has a similar name, the one with the most similar dashes is used.
class Linetypes {
  public:
    Linetypes(const DxfGroups& file, RecordRange tables);

    /// The built-in linetype that replaces a linetype of the file.
    struct Look {
        std::uint8_t index;
        bool replaced;  // whether the file has other dashes than the built-in linetype
    };
    /// Returns the built-in linetype that replaces the linetype with this name. An unknown name
    /// gives the continuous linetype.
    Look look_of(std::string_view name) const;

  private:
    NameIndex names_;  // linetypes whose names are unlike all built-in names
    std::vector<Look> looks_;
};

}  // namespace quv::io_dxf
