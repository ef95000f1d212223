#include "commands/piece_order.h"

#include <algorithm>
#include <map>
#include <set>

#include "display/hatch/hatch.h"
#include "display/scene/scene.h"
#include "display/tess/block.h"
#include "model/geometry/spatial_order.h"

// Replaces objects by their pieces, or by a block reference, and keeps the order in which
// everything is stacked.
//
// An area is an object that fills a surface, such as a solid hatch or a wipeout.
//
// The problem: objects of a higher draw order cover those of a lower one. Within one draw order, an
// area covers the areas that come before it in the drawing, and lines and texts cover all areas.
// New objects are added at the end of the drawing. So the pieces would cover areas that have
// covered the replaced object. These areas have to move to the end of the drawing, too:
//
// 1. Search for the areas that lie on the object, for the areas that lie on these areas, and so on.
// 2. Add the pieces at the end of the drawing, and after them copies of the areas that were found.
// 3. Erase the object and the old areas.
//
// For example, a hatch in slot 8 lies on the block reference in slot 5 of 20 slots. EXPLODE adds
// the two pieces of the reference in slots 20 and 21, and moves the hatch to slot 22.
//
// Each search looks at all objects around one area. If thousands of areas overlap, that takes too
// long. So after the searches have looked at `most_looks` objects, each area is found only once.
// This is enough, because the searches go from the lowest area to the highest:
// - An area found above the searched one is known already as an area that has to move.
// - An area found below the searched one also lies below all areas that are searched later, so it
//   covers none of them.
namespace quv::commands {
namespace {

/// Finds the objects that lie on a filled area, and the filled areas below an object. Compares
/// their bounding boxes and their draw order.
class StackingOrder {
  public:
    explicit StackingOrder(const StepContext& here)
        : scene_(here.scene),
          document_(here.edit.document()),
          styles_(scene_.styles(document_, here.toggles)) {}

    std::int32_t order_of(EntityIndex index) const { return document_.entity(index)->dorder; }
    /// Whether an object fills an area, as a solid hatch does. Such an object is called an area
    /// here. Within one draw order, a later area covers the areas before it, and all other objects,
    /// such as lines and texts, cover all areas.
    bool is_area(EntityIndex index) const {
        const Entity& entity = *document_.entity(index);
        return entity.hatch() ? hatch::fills(*entity.hatch()) : tess::fills_area(entity, styles_);
    }
    /// Calls `use(other)` for each object that overlaps the filled area `area` and is drawn above
    /// it.
    void each_on(EntityIndex area, const auto& use) {
        if (!is_area(area)) return;
        each_at(area, [&](EntityIndex other) {
            if (lies_on(other, area)) use(other);
        });
    }
    /// Calls `use(other)` for each filled area that has the draw order `order`, overlaps the object
    /// `area` and is drawn above it. Dimensions and leaders count as areas, too, because their
    /// arrowheads are filled.
    ///
    /// The calls must go from the lowest `area` to the highest. In large drawings, a call may leave
    /// out areas that an earlier call has found.
    void each_area_on(EntityIndex area, std::int32_t order, const auto& use) {
        const auto comes_later = [&](EntityIndex other) {
            return order > order_of(area) || other > area;
        };
        if (looks_ < most_looks) {
            each_on(area, [&](EntityIndex other) {
                if (comes_later(other) && lies_among_areas(other, order)) use(other);
            });
        } else if (order >= order_of(area) && is_area(area)) {
            for (const EntityIndex other : take_unmet(box_of(area), order)) {
                if (comes_later(other)) use(other);
            }
        }
    }
    /// Returns the highest draw order of the filled areas that lie below an object. Leaves out the
    /// areas in `others`.
    std::int32_t order_below(EntityIndex index, const std::set<EntityIndex>& others = {}) {
        std::int32_t highest = std::numeric_limits<std::int32_t>::min();
        each_at(index, [&](EntityIndex area) {
            if (!others.contains(area) && is_area(area) && lies_on(index, area))
                highest = std::max(highest, order_of(area));
        });
        return highest;
    }
    /// Whether an object draws anything within the bounding box of `area`. The bounding box of the
    /// object can't tell: the lines of a frame run around many areas without touching them.
    bool reaches(EntityIndex index, EntityIndex area) const {
        return tess::meets(*document_.entity(index), styles_, box_of(area), scene_.tolerance());
    }

  private:
    /// Returns the bounding box of an object, made a little smaller. Otherwise two floors that
    /// touch at a wall would count as overlapping.
    BBox box_of(EntityIndex index) const {
        const BBox box = scene_.bounds(index);
        return box.grown(-1e-3 * std::min(box.width(), box.height()));
    }
    bool lies_among_areas(EntityIndex index, std::int32_t order) const {
        const Entity& entity = *document_.entity(index);
        if (entity.dorder != order) return false;
        return is_area(index) || tess::has_arrows(entity, tess::shown_block(entity, styles_));
    }
    /// Returns the filled areas that have the draw order `order` and whose bounding boxes meet
    /// `box`. Removes these areas from the index `unmet_`, so that they are found only once.
    Picks take_unmet(const BBox& box, std::int32_t order) {
        if (unmet_.empty()) index_areas();
        BoxIndex& unmet = unmet_[order];
        Picks met;
        unmet.query(box, [&](EntityIndex other) {
            met.push_back(other);
            return true;
        });
        for (const EntityIndex other : met) unmet.remove(box_of(other), other);
        return met;
    }
    void index_areas() {
        std::map<std::int32_t, Picks> areas;
        std::vector<BBox> boxes(document_.entities.size());
        for (EntityIndex i = 0; i < boxes.size(); ++i) {
            if (!document_.entity(i) || !lies_among_areas(i, order_of(i))) continue;
            boxes[i] = box_of(i);
            areas[order_of(i)].push_back(i);
        }
        for (auto& [order, members] : areas) {
            members.resize(order_by_place(members, boxes));
            unmet_[order].load(boxes, members);
        }
    }
    void each_at(EntityIndex index, const auto& use) {
        const BBox box = box_of(index);
        const auto look_at = [&](EntityIndex other) {
            ++looks_;
            if (other != index && document_.entity(other) && box_of(other).meets(box)) use(other);
            return true;
        };
        scene_.query(box, look_at, Sought::Outlines);
    }
    /// Whether the object `upper` is drawn above the object `area`. Compares only their draw orders
    /// and their slots. The caller has already checked that their bounding boxes overlap.
    bool lies_on(EntityIndex upper, EntityIndex area) const {
        const std::int32_t order = order_of(upper), lower = order_of(area);
        return order > lower || (order == lower && (upper > area || !is_area(upper)));
    }

    const Scene& scene_;
    const Document& document_;
    const StyleContext& styles_;

    static constexpr std::size_t most_looks = 1'000'000;
    std::size_t looks_ = 0;
    /// The filled areas that `take_unmet` has not returned yet. Each draw order has an index of its
    /// own.
    std::map<std::int32_t, BoxIndex> unmet_;
};

/// Adds a copy of an entity, with the same id, at the end of the drawing.
void put_last(EditContext& edit, const Entity& entity) {
    edit.replace_entity(edit.document().entities.size(), entity);
}

}  // namespace

void replace_by_pieces(const StepContext& here, std::vector<Entity> pieces,
                       const std::vector<Whole>& wholes) {
    StackingOrder stacking(here);
    // The replaced objects, each with its pieces, from the lowest object to the highest. The loop
    // below adds the filled areas that lie on these objects. The areas have no pieces: they move to
    // the end of the drawing, so that they also lie on the new pieces.
    std::map<std::pair<std::int32_t, EntityIndex>, std::span<Entity>> from_below;
    std::size_t first = 0;
    for (const Whole& whole : wholes) {
        from_below[{stacking.order_of(whole.index), whole.index}] =
            std::span(pieces).subspan(first, whole.end - first);
        first = whole.end;
    }
    for (const auto& [height, own] : from_below) {
        const auto [order, index] = height;
        stacking.each_area_on(index, order, [&](EntityIndex upper) {
            from_below.try_emplace({order, upper});
        });
        const auto is_deeper = [&](const Entity& piece) { return piece.dorder < order; };
        if (std::ranges::none_of(own, is_deeper)) continue;
        std::ranges::stable_sort(own, {}, &Entity::dorder);
        const std::int32_t lowest = stacking.order_below(index);
        for (Entity& piece : own) piece.dorder = std::max(piece.dorder, lowest);
    }

    Picks gone;
    std::vector<Entity> coming;
    coming.reserve(pieces.size());
    for (const auto& [height, own] : from_below) {
        gone.push_back(height.second);
        std::ranges::move(own, std::back_inserter(coming));
        if (!own.empty()) continue;
        here.edit.add_entities(std::exchange(coming, {}));
        put_last(here.edit, *here.edit.document().entity(height.second));
    }
    here.edit.add_entities(std::move(coming));
    here.edit.erase_entities(std::move(gone));
}

void replace_by_reference(const StepContext& here, const Picks& objects, Insert insert) {
    StackingOrder stacking(here);
    const std::set<EntityIndex> own(objects.begin(), objects.end());
    Entity reference = here.edit.new_entity(std::move(insert));
    std::int32_t& order = reference.dorder;
    order = std::numeric_limits<std::int32_t>::min();
    for (const EntityIndex index : own) order = std::max(order, stacking.order_of(index));
    for (const EntityIndex index : own) {
        stacking.each_on(index, [&](EntityIndex upper) {
            if (stacking.order_of(upper) < order && !own.contains(upper) &&
                stacking.reaches(upper, index))
                order = stacking.order_of(upper);
        });
    }
    // If one of the replaced objects is a filled area that covers other areas, the reference has to
    // cover them, too. Lines don't count, because in a plan they cross almost every area.
    for (const EntityIndex index : own) {
        if (stacking.order_of(index) > order && stacking.is_area(index))
            order = std::max(order, stacking.order_below(index, own));
    }

    // The replaced objects and the filled areas that lie on them, from the lowest to the highest.
    std::set<std::pair<std::int32_t, EntityIndex>> from_below;
    for (const EntityIndex index : own) from_below.emplace(stacking.order_of(index), index);
    std::set<EntityIndex> rising;
    for (const auto& [height, index] : from_below) {
        stacking.each_area_on(index, order, [&](EntityIndex upper) {
            if (!own.contains(upper) && rising.insert(upper).second)
                from_below.emplace(order, upper);
        });
    }
    here.edit.add_entity(std::move(reference));
    for (const EntityIndex index : rising) put_last(here.edit, *here.edit.document().entity(index));
    here.edit.erase_entities(objects);
    here.edit.erase_entities({rising.begin(), rising.end()});
}

}  // namespace quv::commands
