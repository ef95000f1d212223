#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "formats/dxf/entities.h"

namespace quv::io_dxf {

/// The draw order of the objects in a DXF file. Objects normally lie on one another in the order of
/// the file. Where the user has brought some to the front or to the back, a table behind the
/// objects tells their order.
class DrawOrder {
  public:
    DrawOrder(const DxfGroups& file, RecordRange objects);
    /// Sorts the objects of one block, or those of model space and layouts, from bottom to top.
    void sort(std::vector<EntityBatch>& batches) const;

  private:
    const DxfGroups& file_;
    /// For each object whose place was changed: its handle, and the handle by which it is sorted.
    /// Other objects are sorted by their own handles.
    std::unordered_map<std::uint64_t, std::uint64_t> places_;
};

}  // namespace quv::io_dxf
