#pragma once

#include <functional>
#include <vector>

#include "display/scene/sought.h"
#include "display/tess/tess.h"
#include "model/geometry/box_index.h"

namespace quv {

namespace tess {
struct BlockFacts;  // tess/block_table.h
}

/// Finds what block references show in a small rectangle. The blocks know where their objects are,
/// and it keeps the places of the items of arrays, so that neither following the pointer nor
/// trimming walks over whole blocks.
class BlockContents {
  public:
    /// An object of a block, where a reference shows it, and the styles inside the block.
    /// Returns false to stop.
    using Visit = std::function<bool(const Entity& object, const Affine& placement,
                                     const StyleContext& inside)>;
    /// Visits what is sought in the rectangle in the order in which the blocks show it, what
    /// a reference shows before the reference itself. Whether nobody has stopped it. The reference
    /// may stand in a block that is placed somewhere.
    bool visit_in_rect(const StyleContext& styles, const Entity& reference, const BBox& rectangle,
                       Sought sought, const Visit& visit, int levels = tess::deepest_reference + 1,
                       const Affine& around = {});
    /// The same, but it stops by itself where a block has `most` objects there.
    bool visit_all_in_rect(const StyleContext& styles, const Entity& reference,
                           const BBox& rectangle, Sought sought, const Visit& visit,
                           std::size_t most);

    /// What an object may draw in the rectangle: itself, or in their places the objects of the
    /// blocks that a reference shows. Returns false to stop.
    using VisitShown = std::function<bool(const Entity& object, const StyleContext& styles)>;
    /// Whether nobody has stopped it.
    bool visit_shown(const StyleContext& styles, const Entity& entity, const BBox& rectangle,
                     const VisitShown& visit,
                     tess::Annotations annotations = tess::Annotations::Whole);
    /// Whether an object shows something in the rectangle. Curves are followed up to `tolerance`.
    bool shows_in(const StyleContext& styles, const Entity& entity, const BBox& rectangle,
                  double tolerance);
    /// The same, and nothing beyond its edges. `box` is around all that the object shows: that of
    /// a turned reference or an ellipse is larger.
    bool lies_in(const StyleContext& styles, const Entity& entity, const BBox& box,
                 const BBox& rectangle, double tolerance);

    /// The objects of a reference, in their places, that are sought in the rectangle: at
    /// most `most`, from at most `levels` blocks inside each other.
    std::vector<Entity> explode_inserts_in_rect(const StyleContext& styles, const Entity& reference,
                                                const BBox& rectangle, Sought sought,
                                                tess::Annotations annotations, std::size_t most,
                                                int levels = 5);

  private:
    struct Items {
        Insert insert;            // whose items these are
        std::uint64_t block = 0;  // as it was known then
        std::vector<Affine> placements;
        BoxIndex index;
    };
    struct Search;

    const Items& items_of(const Insert& insert, const tess::BlockFacts& block);
    bool visit_reference(const Search& search, const Insert& insert, const Affine& around,
                         int depth);
    bool visit_item(const Search& search, const tess::BlockFacts& block, const Affine& placement,
                    int depth);

    std::vector<Items> arrays_;  // of the last few
};

}  // namespace quv
