#pragma once

#include <optional>
#include <set>
#include <span>

#include "model/document.h"

namespace quv {

/// Calculates new draw orders for objects that are brought to the front or sent to the back. They
/// get draw orders above or below those of all other objects. `beside` is the draw order of another
/// object. If it is given, the moved objects get the draw orders directly above or below it
/// instead: above 7, these are 8, 9 and so on. Moved objects with different draw orders get
/// different new ones, so they still cover one another as before. Objects on locked layers are left
/// out.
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
