#pragma once

#include <set>
#include <string>

#include "model/document.h"

namespace quv {

/// The key by which a block in a file says that the draw orders of its objects count. Blocks of
/// older files lack it. There, the draw orders mean nothing: a wipeout hides the lines and texts
/// before it in the block's list of objects, and fills hide no lines. Only `modernize_blocks` and
/// the native writer have to know this.
inline constexpr std::string_view goes_by_draw_orders = "byDrawOrders";

/// Tells which entities of a drawing hide others: wipeouts, and references to blocks with a
/// wipeout.
class WipeoutSet {
  public:
    explicit WipeoutSet(const BlockMap& blocks);
    bool include(const Entity& entity) const;
    /// Whether draw orders can matter for the look of a block: it has a wipeout, or an object with
    /// a draw order.
    bool matter_in(const Block& block) const;

  private:
    std::set<std::string, std::less<>> names_;
};

/// Changes the draw orders in blocks of older files so that the blocks look as before.
void modernize_blocks(Document& document);

}  // namespace quv
