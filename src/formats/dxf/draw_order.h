#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "formats/dxf/entities.h"

namespace quv::io_dxf {

/// The draw order of the objects in a DXF file. Objects normally cover each other in the order of
/// the file. If the user has brought some of them to the front or to the back, the file has a table
/// with the order.
class DrawOrder {
  public:
    DrawOrder(const DxfGroups& file, RecordRange objects);
    /// Sorts the objects of one block, or those of model space and layouts, from bottom to top.
    void sort(std::vector<EntityBatch>& batches) const;

  private:
    const DxfGroups& file_;
    /// Maps the handle of an object to the handle by which the object is sorted. Only objects whose
    /// draw order was changed have an entry. All others are sorted by their own handles.
    std::unordered_map<std::uint64_t, std::uint64_t> places_;
};

}  // namespace quv::io_dxf
