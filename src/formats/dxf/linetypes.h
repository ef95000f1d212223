#pragma once

#include "formats/dxf/sections.h"
#include "formats/dxf/tables.h"

namespace quv::io_dxf {

/// The linetypes of a file, each as the built-in one that it is called after or looks like.
class Linetypes {
  public:
    Linetypes(const DxfGroups& file, RecordRange tables);

    struct Look {
        std::uint8_t index;
        bool replaced;  // by one that has another name, and other dashes
    };
    /// Of what an object or a layer names.
    Look look_of(std::string_view name) const;

  private:
    Spellings names_;  // of those that no built-in one is called like
    std::vector<Look> looks_;
};

}  // namespace quv::io_dxf
