#pragma once

#include <set>
#include <string>

#include "model/document.h"

namespace quv {

/// In files a block says with this key that its objects cover one another by their draw orders.
/// In older ones these mean nothing: wipeouts hide the lines and texts that stand before them in
/// the list, and fills hide none. Nobody else has to know that.
inline constexpr std::string_view goes_by_draw_orders = "byDrawOrders";

/// Wipeouts of a drawing, and references to blocks that show some.
class WipeoutSet {
  public:
    explicit WipeoutSet(const BlockMap& blocks);
    bool include(const Entity& entity) const;
    /// Whether a block looks otherwise when its draw orders mean nothing.
    bool matter_in(const Block& block) const;

  private:
    std::set<std::string, std::less<>> names_;
};

/// Gives the objects of older blocks draw orders with which they look as before.
void modernize_blocks(Document& document);

}  // namespace quv
