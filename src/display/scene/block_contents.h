#pragma once

#include <functional>
#include <vector>

#include "display/scene/sought.h"
#include "display/tess/tess.h"
#include "model/geometry/box_index.h"

namespace quv {

namespace tess {
struct BlockFacts;  // defined in tess/block_table.h
}

/// Finds the objects that block references show in a small rectangle, for instance at the pointer.
/// To search whole blocks would take too long. So each block has an index of its objects, and this
/// class has indices for arrays, which show a block many times.
class BlockContents {
  public:
    /// Receives an object of a block, its placement in the drawing, and the styles that apply
    /// inside the block. Returns false to stop the search.
    using Visit = std::function<bool(const Entity& object, const Affine& placement,
                                     const StyleContext& inside)>;
    /// Visits the objects that a reference shows in the rectangle. `sought` says which of them are
    /// wanted. Objects come in the order of their block. If an object is itself a reference, the
    /// objects that it shows come before it. `around` is needed only if `reference` lies in a block
    /// and not in the drawing itself: it is the placement of this surrounding block in the drawing.
    /// Returns false if `visit` has stopped the search.
    bool visit_in_rect(const StyleContext& styles, const Entity& reference, const BBox& rectangle,
                       Sought sought, const Visit& visit, int levels = tess::deepest_reference + 1,
                       const Affine& around = {});
    /// Visits objects like `visit_in_rect`, but stops and returns false if one block has `most` or
    /// more objects in the rectangle.
    bool visit_all_in_rect(const StyleContext& styles, const Entity& reference,
                           const BBox& rectangle, Sought sought, const Visit& visit,
                           std::size_t most);

    /// Receives an object, transformed to its place in the drawing, and the styles that apply to
    /// it. Returns false to stop the search.
    using VisitShown = std::function<bool(const Entity& object, const StyleContext& styles)>;
    /// Visits what an entity may draw in the rectangle. For a reference, these are the objects that
    /// it shows there, not the reference itself. Returns false if `visit` has stopped the search.
    bool visit_shown(const StyleContext& styles, const Entity& entity, const BBox& rectangle,
                     const VisitShown& visit,
                     tess::Annotations annotations = tess::Annotations::Whole);
    /// Whether an object draws something in the rectangle. Curves are tested as chords, which are
    /// at most `tolerance` away from the curve.
    bool shows_in(const StyleContext& styles, const Entity& entity, const BBox& rectangle,
                  double tolerance);
    /// Whether an object draws something in the rectangle, and nothing outside. `box` is a box
    /// around everything that the object draws. It may be too large, as the boxes of rotated
    /// references often are.
    bool lies_in(const StyleContext& styles, const Entity& entity, const BBox& box,
                 const BBox& rectangle, double tolerance);

    /// Returns the objects that a reference shows in the rectangle, as independent objects in the
    /// drawing. Stops after about `most` objects. `levels` is the number of nested references that
    /// are followed.
    std::vector<Entity> explode_inserts_in_rect(const StyleContext& styles, const Entity& reference,
                                                const BBox& rectangle, Sought sought,
                                                tess::Annotations annotations, std::size_t most,
                                                int levels = 5);

  private:
    /// An array: a block reference that shows its block many times, in rows and columns.
    /// `placements` has the transform of each of these copies, and `index` finds the copies at a
    /// place.
    struct Items {
        Insert insert;
        std::uint64_t block = 0;  // `BlockFacts::number` of the block that the array shows
        std::vector<Affine> placements;
        BoxIndex index;
    };
    struct Search;

    const Items& items_of(const Insert& insert, const tess::BlockFacts& block);
    bool visit_reference(const Search& search, const Insert& insert, const Affine& around,
                         int depth);
    bool visit_item(const Search& search, const tess::BlockFacts& block, const Affine& placement,
                    int depth);

    /// The arrays that were searched last. They are kept because the next search, for instance
    /// after the pointer has moved, usually needs the same arrays.
    std::vector<Items> arrays_;
};

}  // namespace quv
