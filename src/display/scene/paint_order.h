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

// Finds out which objects of a drawing must be painted before which others.
//
// Whatever lies higher must be painted later. But painting one object after the other would be
// slow. The GPU is fast with chunks (`SceneChunk`): thousands of neighbouring objects that are
// painted together, first all their areas, then their lines, then their texts. So objects should
// share a chunk unless one of them covers another one. For that, each object gets two numbers:
//
// 1. The level follows from the draw order (`Entity::dorder`), and is the same for all objects of
//    one draw order. Draw order 0, which most objects have, has level 0. Any higher draw order lies
//    one level above the highest level of the lower ones that it touches anywhere in the drawing,
//    and at least at level 1. Negative draw orders have negative levels, counted down from 0 in the
//    same way.
// 2. The coat is for areas, such as hatches. An area lies one coat above the highest coat of the
//    earlier areas of its draw order that it overlaps. If it overlaps none, its coat is 0.
//
// Levels are painted from the lowest to the highest. Within a level, the areas are painted coat by
// coat, then all lines, then all texts (`SceneChunk::painted_at`). Objects with the same level and
// the same coat can be painted in any order, so they can share chunks.
//
// Example for levels: lines have the draw orders 10, 20 and 30. Those of 20 and those of 30 cross
// lines of 10, but not each other. Draw order 10 gets level 1. Draw orders 20 and 30 both get level
// 2, and are painted together.
//
// Example for coats: a drawing has three hatches of draw order 0. The second one overlaps the
// first, and the third lies elsewhere. Their coats are 0, 1 and 0. So the first and the third are
// painted together, and the second one after them.
namespace quv {

/// Knows the level and the coat of every object in a drawing, and follows edits.
class PaintOrder {
  public:
    /// The areas that an object has. Arrow heads are so small that their order among each other
    /// doesn't matter, but they must not vanish below a larger area.
    enum class Fills : std::uint8_t { Nothing, Arrows, Areas };
    struct Object {
        BBox reach;  // bounding box of the object at any annotation scale
        std::int32_t order = 0;
        Fills fills = Fills::Nothing;
        std::uint32_t steps = 0;  // greatest depth of what a reference shows (tess/depths.h)
        bool has_parts = false;   // whether it is a reference drawn in several chunks
    };

    /// Takes over all objects of a drawing: first call `resize`, then `put` for each slot, which
    /// may happen on several threads at once, and then `settle_all`.
    void resize(std::size_t count);
    void put(EntityIndex slot, const Object& object);
    void settle_all();
    /// Whether an edit has changed an object so that its place, or that of other objects, may
    /// change.
    bool differs(EntityIndex slot, const Object& object) const;
    /// Takes over edited objects: `objects[i]` is the new state of the one in `slots[i]`. Returns
    /// the slots of other objects whose place has changed with that.
    std::vector<EntityIndex> follow(std::span<const EntityIndex> slots,
                                    std::span<const Object> objects);

    PaintPlace place(EntityIndex slot) const;
    /// Returns a place above all objects of the drawing that have this draw order or a lower one.
    PaintPlace place_above(std::int32_t order) const;

  private:
    enum Kind : std::uint8_t { FillsMask = 3, Ordered = 4, Parts = 8, Steps = 16 };
    struct DrawOrder {
        std::int32_t height = 0;  // number of levels between this draw order and level 0
        /// All objects of this draw order, and some that had it before.
        std::vector<EntityIndex> objects;
    };

    Fills fills(EntityIndex slot) const { return Fills(kinds_[slot] & FillsMask); }
    bool covers(EntityIndex upper, EntityIndex lower) const;
    bool is_nearer(EntityIndex lower, EntityIndex upper) const;
    std::uint32_t coat_above(EntityIndex slot, std::uint32_t highest);
    void change(EntityIndex slot, const Object& now);
    std::vector<EntityIndex> all_of(std::uint8_t kinds) const;
    void settle_all_coats(const std::vector<EntityIndex>& areas);
    void settle_all_levels(std::vector<EntityIndex> ordered);
    void settle_coats(std::span<const EntityIndex> changed, std::vector<EntityIndex>& moved);
    void settle_levels(std::span<const EntityIndex> changed, std::vector<EntityIndex>& moved);

    // These lists have an element for each slot. Objects whose `kinds_` is 0 have level 0 and coat
    // 0, and their elements in the other lists are never written.
    RawVector<std::uint8_t> kinds_;
    RawVector<BBox> reach_;
    RawVector<std::int32_t> order_;
    RawVector<PaintPlace> place_;
    BoxIndex areas_, ordered_;
    std::map<std::int32_t, DrawOrder> orders_;
    /// References that are drawn in several chunks, and for whose coats `goes_by_order` is true.
    std::set<EntityIndex> parts_by_order_;
};

}  // namespace quv
