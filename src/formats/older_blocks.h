#pragma once

#include <set>
#include <string>

#include "model/document.h"

namespace quv {

/// The key in a file that marks a block whose draw orders are valid. Blocks of older files lack
/// this key, and their draw orders mean nothing. In such a block, a wipeout hides the lines and
/// texts before it in the list of objects, and fills hide no lines. Only `modernize_blocks` and the
/// native writer use this key.
inline constexpr std::string_view goes_by_draw_orders = "byDrawOrders";

/// Tells which entities of a drawing hide others: wipeouts, and references to blocks with a
/// wipeout.
class WipeoutSet {
  public:
    explicit WipeoutSet(const BlockMap& blocks);
    bool include(const Entity& entity) const;
    /// Whether draw orders can matter for the look of a block: it has a wipeout, or an object with
    /// a draw order.
    bool draw_orders_matter_in(const Block& block) const;

  private:
    std::set<std::string, std::less<>> names_;
};

/// Gives the objects in blocks of older files new draw orders. With these the blocks look as they
/// did in the program that saved them.
void modernize_blocks(Document& document);

}  // namespace quv
