#pragma once

#include <optional>
#include <set>
#include <span>

#include "model/document.h"

namespace quv {

/// What becomes of the draw orders of objects that go to the front or to the back together, of
/// everything or of a draw order `beside` which they are to lie. Each of theirs gets one of its own
/// there, so they go on covering one another as they did. Objects on locked layers stay.
class NewDrawOrders {
  public:
    enum class Place : std::uint8_t { Front, Back };
    NewDrawOrders(const Document& document, std::span<const EntityIndex> objects, Place place,
                  std::optional<std::int64_t> beside = {});
    std::int32_t of(std::int32_t order) const;

  private:
    std::set<std::int32_t> orders_;
    std::int64_t first_;  // of the new ones
};

}  // namespace quv
