#pragma once

#include <optional>
#include <set>
#include <span>

#include "model/document.h"

namespace quv {

/// Calculates new draw orders for objects that go to the front or to the back together: in front of
/// all objects or behind them, or next to the draw order `beside`. Objects with different draw
/// orders get different new ones, so they go on covering one another as before. Objects on locked
/// layers stay where they are.
class NewDrawOrders {
  public:
    enum class Place : std::uint8_t { Front, Back };
    NewDrawOrders(const Document& document, std::span<const EntityIndex> objects, Place place,
                  std::optional<std::int64_t> beside = {});
    /// Returns the new draw order of an object that has the draw order `order` now.
    std::int32_t of(std::int32_t order) const;

  private:
    std::set<std::int32_t> orders_;  // the present draw orders of the objects
    std::int64_t first_;             // the lowest new draw order
};

}  // namespace quv
