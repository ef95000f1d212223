#pragma once

#include <optional>
#include <vector>

#include "formats/dxf/record.h"

namespace quv::io_dxf {

/// Records [first, last) of a file.
struct RecordRange {
    std::size_t first = 0, last = 0;
    std::size_t size() const { return last - first; }
};

/// The sections that an import reads; others and their copies don't count,
/// except that a damaged file may hold its objects in several pieces.
struct Sections {
    std::optional<Record> header;  // the section's own record holds all variables
    RecordRange tables, blocks, objects;
    std::vector<RecordRange> entities;
};

Sections find_sections(const DxfGroups& file);

}  // namespace quv::io_dxf
