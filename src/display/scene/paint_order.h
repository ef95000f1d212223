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
// 1. The level follows from the draw order (`Entity::dorder`): objects with a higher draw order lie
//    on top. All objects with the same draw order have the same level. Draw order 0, which most
//    objects have, has level 0. Draw order 20 needs a higher level than draw order 10 only if an
//    object with draw order 20 touches an object with draw order 10. So the level of a positive
//    draw order is the highest level of all lower draw orders that it touches in this way, plus 1.
//    It is at least 1. Negative draw orders get the levels -1, -2 and so on in the same way,
//    counted downwards from 0.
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

/// Stores for each object of a drawing when it is painted, as two numbers. The first number is the
/// level, which follows from the draw order: objects with a lower level are painted first. The
/// second number is the coat: within a level, areas with a lower coat are painted first, and an
/// area on top of another one has a higher coat. Updates these numbers after edits.
class PaintOrder {
  public:
    /// What kind of areas an object fills. Two arrowheads can be painted in any order, since they
    /// are so small. But an arrowhead and a larger area can't: the area could hide the whole
    /// arrowhead.
    enum class Fills : std::uint8_t { Nothing, Arrows, Areas };
    struct Object {
        BBox reach;  // box that contains the object at every annotation scale
        std::int32_t order = 0;
        Fills fills = Fills::Nothing;
        /// For a block reference, the greatest depth of an object in its block. The depth says how
        /// early an object is painted: the object with the greatest depth comes first
        /// (tess/depths.h).
        std::uint32_t max_inner_depth = 0;
        bool has_parts = false;  // whether the object is a block reference drawn in several chunks
    };

    /// Calculates the order for all objects of a drawing, in three steps: call `resize`, then `put`
    /// for each object, and then `calculate_all`. `slot` is the index of the object in the
    /// document. Several threads may call `put` at once.
    void resize(std::size_t count);
    void put(EntityIndex slot, const Object& object);
    void calculate_all();
    /// Whether an edited object differs from its stored state in a way that may change the order of
    /// painting.
    bool differs(EntityIndex slot, const Object& object) const;
    /// Stores the new state of edited objects, and updates the order of painting. `objects[i]` is
    /// the new state of the object in `slots[i]`. The edit may also change the place of other
    /// objects in the order of painting: returns the slots (indices in the document) of these other
    /// objects.
    std::vector<EntityIndex> follow(std::span<const EntityIndex> slots,
                                    std::span<const Object> objects);

    PaintPlace place(EntityIndex slot) const;
    /// Returns a place in the order of painting that lies above all objects with this draw order or
    /// a lower one.
    PaintPlace place_above(std::int32_t order) const;

  private:
    enum Kind : std::uint8_t { FillsMask = 3, Ordered = 4, Parts = 8, InnerDepths = 16 };
    struct DrawOrder {
        /// Says when all objects with this draw order are painted: their level, without its sign.
        /// Positive draw orders have positive levels, and negative ones have negative levels.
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

    // Each of these four lists has an element for each object of the drawing. Most objects are
    // lines with draw order 0, which are all painted at the same time: their place in the order of
    // painting is `PaintPlace()`. For such an object, `kinds_` has a 0, and its elements in the
    // other three lists have no valid values.
    RawVector<std::uint8_t> kinds_;
    RawVector<BBox> reach_;
    RawVector<std::int32_t> order_;
    RawVector<PaintPlace> place_;
    BoxIndex areas_, ordered_;
    std::map<std::int32_t, DrawOrder> orders_;
    /// Block references that are drawn in several chunks, and lie above more than 256 areas that
    /// cover one another. Where so many areas cover one another, the upper ones share their places
    /// in the order of painting (`PaintPlace::goes_by_order`). But each of these references needs a
    /// place of its own.
    std::set<EntityIndex> parts_by_order_;
};

}  // namespace quv
