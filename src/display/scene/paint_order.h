#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <vector>

#include "display/scene/paint_place.h"
#include "model/entity_store.h"
#include "model/geometry/box_index.h"
#include "model/geometry/raw_vector.h"

// Calculates in which order the objects of a drawing are painted.
//
// The problem: if an object lies on top of another one, it must be painted later. But painting one
// object after the other would be slow. The GPU is fast only if it paints thousands of objects
// together, as a chunk (`SceneChunk`): first all their areas, then all their lines, then all their
// texts. So the objects have to be divided into few chunks, without changing what lies on top.
//
// The solution: each object gets two numbers, a level and a coat. Objects with the same level and
// the same coat can be painted together.
//
// 1. The level follows from the draw order (`Entity::dorder`). All objects with the same draw order
//    have the same level. Draw order 0, which most objects have, has level 0. Positive draw orders
//    have the levels 1, 2 and so on. If an object with draw order 20 touches an object with draw
//    order 10, draw order 20 needs a higher level. Otherwise both can have the same level. Negative
//    draw orders get the levels -1, -2 and so on in the same way, counted downwards from 0.
// 2. The coat decides between areas with the same draw order, such as hatches. An area that was
//    drawn later lies on top. If an area overlaps no earlier area, its coat is 0. Otherwise its
//    coat is the highest coat of the earlier areas that it overlaps, plus 1.
//
// The lowest level is painted first. Within a level, first the areas are painted, from the lowest
// coat to the highest, then all lines, then all texts (`SceneChunk::painted_at`).
//
// An example for levels, with lines of three draw orders:
//
//    draw order   crosses lines of   level
//    10           -                  1
//    20           draw order 10      2
//    30           draw order 10      2, so the draw orders 20 and 30 are painted together
//
// An example for coats, with three hatches of draw order 0:
//
//    hatch    overlaps   coat
//    first    -          0
//    second   first      1, so it is painted after the first
//    third    -          0, so it is painted together with the first
namespace quv {

/// Stores for each object of a drawing when it is painted, and updates this after edits. Two
/// numbers tell when an object is painted:
/// - The level follows from the draw order. Objects with a lower level are painted first.
/// - The coat is for areas that overlap within a level. Areas with a lower coat are painted first.
class PaintOrder {
  public:
    /// What kind of areas an object fills. Arrowheads are a separate kind: they are so small that
    /// two overlapping ones can be painted in any order.
    enum class Fills : std::uint8_t { Nothing, Arrows, Areas };
    struct Object {
        BBox reach;  // box that contains the object at every annotation scale
        std::int32_t order = 0;
        Fills fills = Fills::Nothing;
        /// If the object is a block reference, this is the greatest depth of an object in its
        /// block. The object with the greatest depth is painted first (tess/depths.h).
        std::uint32_t max_inner_depth = 0;
        bool has_parts = false;  // whether the object is a block reference drawn in several chunks
    };

    /// These three functions calculate the order of a whole drawing. First call `resize` with the
    /// number of objects, then `put` for each object, and then `calculate_all`. Several threads may
    /// call `put` at once.
    void resize(std::size_t count);
    void put(EntityIndex slot, const Object& object);
    void calculate_all();
    /// Whether an edit has changed an object in a way that may change the order of painting.
    /// `object` is the new state of the object.
    bool differs(EntityIndex slot, const Object& object) const;
    /// Stores the new state of edited objects, and updates the order of painting. `objects[i]` has
    /// the index `slots[i]` in the document. Returns the indices of the other objects that are now
    /// painted earlier or later.
    std::vector<EntityIndex> follow(std::span<const EntityIndex> slots,
                                    std::span<const Object> objects);

    PaintPlace place(EntityIndex slot) const;
    /// Returns a place in the order of painting that lies above all objects with this draw order or
    /// a lower one.
    PaintPlace place_above(std::int32_t order) const;

  private:
    enum Kind : std::uint8_t { FillsMask = 3, Ordered = 4, Parts = 8, InnerDepths = 16 };
    struct DrawOrder {
        /// The absolute value of the level, which says when objects with this draw order are
        /// painted. For example, 2 stands for level -2 if the draw order is negative.
        std::int32_t height = 0;
        /// All objects with this draw order. The list may also contain objects that had this draw
        /// order earlier.
        std::vector<EntityIndex> objects;
    };

    Fills fills(EntityIndex slot) const { return Fills(kinds_[slot] & FillsMask); }
    bool overlaps_earlier(EntityIndex upper, EntityIndex lower) const;
    bool is_nearer(EntityIndex lower, EntityIndex upper) const;
    std::uint32_t coat_above(EntityIndex slot, std::uint32_t highest);
    void change(EntityIndex slot, const Object& now);
    std::vector<EntityIndex> all_of(std::uint8_t kinds) const;
    void calculate_all_coats(const std::vector<EntityIndex>& areas);
    void calculate_all_levels(std::vector<EntityIndex> ordered);
    void calculate_coats(std::span<const EntityIndex> changed, std::vector<EntityIndex>& moved);
    void calculate_levels(std::span<const EntityIndex> changed, std::vector<EntityIndex>& moved);

    // Each of these four lists has an element for each object of the drawing. Where `kinds_`
    // contains 0, as for most lines, the other three lists have no valid value.
    RawVector<std::uint8_t> kinds_;
    RawVector<BBox> reach_;
    RawVector<std::int32_t> order_;
    RawVector<PaintPlace> place_;
    BoxIndex areas_, ordered_;
    std::map<std::int32_t, DrawOrder> orders_;
    /// Block references that are drawn in several chunks, and that lie on 256 or more overlapping
    /// areas. Each of them is painted separately from all other areas.
    std::set<EntityIndex> parts_by_order_;
};

}  // namespace quv
