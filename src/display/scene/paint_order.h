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

namespace quv {

/// Which objects of a drawing have to be painted after others. Of one draw order, an area lies a
/// coat above the highest earlier one that it overlaps. A draw order lies a level above the highest
/// lower one that it touches anywhere. What has a level and a coat in common can be painted in any
/// order, so neighbours share chunks however many draw orders there are.
class PaintOrder {
  public:
    /// What an object lays among the areas. Arrows are small: their order matters only to areas.
    enum class Fills : std::uint8_t { Nothing, Arrows, Areas };
    struct Object {
        BBox reach;  // at every annotation scale
        std::int32_t order = 0;
        Fills fills = Fills::Nothing;
        std::uint32_t steps = 0;  // that a reference shows deeper than 0
        bool has_parts = false;   // in chunks of its own
    };

    /// To take all objects anew: `put` serves all cores at once, then comes `settle_all`.
    void resize(std::size_t count);
    void put(EntityIndex slot, const Object& object);
    void settle_all();
    /// Whether an object is another one than before, as far as that matters here.
    bool differs(EntityIndex slot, const Object& object) const;
    /// Follows an edit. Returns the other objects that have another place now.
    std::vector<EntityIndex> follow(std::span<const EntityIndex> slots,
                                    std::span<const Object> objects);

    PaintPlace place(EntityIndex slot) const;
    /// On all that the drawing has of this draw order, and of those below.
    PaintPlace place_above(std::int32_t order) const;

  private:
    enum Kind : std::uint8_t { FillsMask = 3, Ordered = 4, Parts = 8, Steps = 16 };
    struct DrawOrder {
        std::int32_t height = 0;           // levels away from 0
        std::vector<EntityIndex> objects;  // some of them may have left it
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

    // By slot. Only `kinds_` is written for all of them, the others where it isn't 0.
    RawVector<std::uint8_t> kinds_;
    RawVector<BBox> reach_;
    RawVector<std::int32_t> order_;
    RawVector<PaintPlace> place_;
    BoxIndex areas_, ordered_;
    std::map<std::int32_t, DrawOrder> orders_;
    std::set<EntityIndex> parts_by_order_;  // that have parts and go by their order
};

}  // namespace quv
