#pragma once

#include <optional>
#include <vector>

#include "formats/dxf/record.h"

namespace quv::io_dxf {

/// The records of a DXF file with the indices from `first` up to, but not including, `last`.
struct RecordRange {
    std::size_t first = 0, last = 0;
    std::size_t size() const { return last - first; }
};

/// The sections of a DXF file that the import reads. A damaged file may have several sections of
/// the same kind. All sections with entities count. Of every other kind, only the first section
/// counts.
struct Sections {
    std::optional<Record> header;  // the SECTION record, which holds all header variables
    RecordRange tables, blocks, objects;
    std::vector<RecordRange> entities;
};

Sections find_sections(const DxfGroups& file);

}  // namespace quv::io_dxf
