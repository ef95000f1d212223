#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "formats/dxf/entities.h"

namespace quv::io_dxf {

/// Which objects cover which: a file tells it behind its objects where somebody has brought some
/// to the front or to the back.
class DrawOrder {
  public:
    DrawOrder(const DxfGroups& file, RecordRange objects);
    /// Puts the objects of a block, or of the model and its sheets, into this order.
    void sort(std::vector<EntityBatch>& batches) const;

  private:
    const DxfGroups& file_;
    /// By the handles of such objects, those by which they sort. All others sort by their own.
    std::unordered_map<std::uint64_t, std::uint64_t> places_;
};

}  // namespace quv::io_dxf
