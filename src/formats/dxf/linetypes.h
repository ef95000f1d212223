#pragma once

#include "formats/dxf/sections.h"
#include "formats/dxf/tables.h"

namespace quv::io_dxf {

/// The linetypes of a DXF file. The drawing shows each as a built-in linetype: the one with a
/// similar name or, if none has, the one with the most similar dashes.
class Linetypes {
  public:
    Linetypes(const DxfGroups& file, RecordRange tables);

    /// The built-in linetype with which a linetype of the file shows.
    struct Look {
        std::uint8_t index;
        bool replaced;  // whether the file has other dashes for the linetype
    };
    /// Returns how the linetype with this name shows. An unknown linetype is continuous.
    Look look_of(std::string_view name) const;

  private:
    Spellings names_;  // names that are unlike those of built-in linetypes
    std::vector<Look> looks_;
};

}  // namespace quv::io_dxf
