#include "commands/piece_order.h"

#include <algorithm>
#include <map>
#include <set>

#include "display/hatch/hatch.h"
#include "display/scene/scene.h"
#include "display/tess/block.h"

// Of one draw order, areas lie on those that stand before them in the drawing. So nobody has to
// sink: what lay on an object gets a later place than what replaces it.
namespace quv::commands {
namespace {

/// What lies on what, as far as boxes tell.
class Ground {
  public:
    explicit Ground(const StepContext& here)
        : scene_(here.scene),
          document_(here.edit.document()),
          styles_(scene_.styles(document_, here.toggles)) {}

    std::int32_t order_of(EntityIndex index) const { return document_.entity(index)->dorder; }
    /// Whether it lies among the areas of its draw order. Lines and texts lie on all of them.
    bool is_area(EntityIndex index) const {
        const Entity& entity = *document_.entity(index);
        return entity.hatch() ? hatch::fills(*entity.hatch()) : tess::fills_area(entity, styles_);
    }
    /// Calls `use(other)` for what lies on an area.
    void each_on(EntityIndex area, const auto& use) const {
        if (!is_area(area)) return;
        each_at(area, [&](EntityIndex other) {
            if (lies_on(other, area)) use(other);
        });
    }
    /// The same for what lies among the areas of a draw order. Arrows do so, too.
    void each_area_on(EntityIndex area, std::int32_t order, const auto& use) const {
        each_on(area, [&](EntityIndex other) {
            const Entity& entity = *document_.entity(other);
            if (entity.dorder != order || (order == order_of(area) && other < area)) return;
            if (is_area(other) || tess::has_arrows(entity, tess::shown_block(entity, styles_)))
                use(other);
        });
    }
    /// The highest draw order of the areas on which an object lies, but for some of them.
    std::int32_t order_below(EntityIndex index, const std::set<EntityIndex>& others = {}) const {
        std::int32_t highest = std::numeric_limits<std::int32_t>::min();
        each_at(index, [&](EntityIndex area) {
            if (!others.contains(area) && is_area(area) && lies_on(index, area))
                highest = std::max(highest, order_of(area));
        });
        return highest;
    }
    /// Whether it draws something there: lines go around much that they don't touch.
    bool reaches(EntityIndex index, EntityIndex area) const {
        return tess::meets(*document_.entity(index), styles_, box_of(area), scene_.tolerance());
    }

  private:
    /// A little smaller, since floors at one wall only touch.
    BBox box_of(EntityIndex index) const {
        const BBox box = scene_.bounds(index);
        return box.grown(-1e-3 * std::min(box.width(), box.height()));
    }
    void each_at(EntityIndex index, const auto& use) const {
        const BBox box = box_of(index);
        const auto look_at = [&](EntityIndex other) {
            if (other != index && document_.entity(other) && box_of(other).meets(box)) use(other);
            return true;
        };
        scene_.query(box, look_at, Sought::Outlines);
    }
    /// Whether an object lies on an area that it meets.
    bool lies_on(EntityIndex upper, EntityIndex area) const {
        const std::int32_t order = order_of(upper), lower = order_of(area);
        return order > lower || (order == lower && (upper > area || !is_area(upper)));
    }

    const Scene& scene_;
    const Document& document_;
    const StyleContext& styles_;
};

/// At the end of the drawing, with the id that it has.
void put_last(EditContext& edit, const Entity& entity) {
    edit.replace_entity(edit.document().entities.size(), entity);
}

}  // namespace

void replace_by_pieces(const StepContext& here, std::vector<Entity> pieces,
                       const std::vector<Whole>& wholes) {
    const Ground ground(here);
    // By draw order and place, as they lie on one another; without pieces what lay on others.
    std::map<std::pair<std::int32_t, EntityIndex>, std::span<Entity>> from_below;
    std::size_t first = 0;
    for (const Whole& whole : wholes) {
        from_below[{ground.order_of(whole.index), whole.index}] =
            std::span(pieces).subspan(first, whole.end - first);
        first = whole.end;
    }
    for (const auto& [height, own] : from_below) {
        const auto [order, index] = height;
        ground.each_area_on(index, order, [&](EntityIndex upper) {
            from_below.try_emplace({order, upper});
        });
        const auto is_deeper = [&](const Entity& piece) { return piece.dorder < order; };
        if (std::ranges::none_of(own, is_deeper)) continue;
        std::ranges::stable_sort(own, {}, &Entity::dorder);
        const std::int32_t lowest = ground.order_below(index);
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
    const Ground ground(here);
    const std::set<EntityIndex> own(objects.begin(), objects.end());
    Entity reference = here.edit.new_entity(std::move(insert));
    std::int32_t& order = reference.dorder;
    order = std::numeric_limits<std::int32_t>::min();
    for (const EntityIndex index : own) order = std::max(order, ground.order_of(index));
    for (const EntityIndex index : own) {
        ground.each_on(index, [&](EntityIndex upper) {
            if (ground.order_of(upper) < order && !own.contains(upper) &&
                ground.reaches(upper, index))
                order = ground.order_of(upper);
        });
    }
    for (const EntityIndex index : own) {  // the lines of a bare plan run over everything
        if (ground.order_of(index) > order && ground.is_area(index))
            order = std::max(order, ground.order_below(index, own));
    }

    std::set<EntityIndex> rising;
    const auto rise = [&](EntityIndex upper) {
        if (!own.contains(upper)) rising.insert(upper);
    };
    for (const EntityIndex index : own) ground.each_area_on(index, order, rise);
    for (const EntityIndex index : rising) ground.each_area_on(index, order, rise);
    here.edit.add_entity(std::move(reference));
    for (const EntityIndex index : rising) put_last(here.edit, *here.edit.document().entity(index));
    here.edit.erase_entities(objects);
    here.edit.erase_entities({rising.begin(), rising.end()});
}

}  // namespace quv::commands
