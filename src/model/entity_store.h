#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "model/entity.h"

namespace quv {

using EntityIndex = std::uint32_t;

/// The slots of a drawing, in pages that copies share until one of them edits
/// a page: copying a drawing of a million objects copies some 250 words.
/// Erasing empties a slot and never moves the others.
class EntityStore {
  public:
    static constexpr std::size_t page_size = 4096;

    struct Page {
        std::array<Entity, page_size> slots;
        std::uint32_t live = 0;

        Page();
        /// Returns what was in the slot.
        Entity put(std::size_t slot, Entity content);
    };
    static Entity empty_slot();
    /// Every page without a live object is this one, so empty slots take no room.
    static const Shared<Page>& empty_page();

    std::size_t size() const { return size_; }
    std::size_t live_count() const { return live_; }

    /// The entity in a slot; null for an empty slot and beyond the end.
    const Entity* at(std::size_t index) const {
        if (index >= size_) return nullptr;
        const Entity& slot = pages_[index / page_size]->slots[index % page_size];
        return slot.live() ? &slot : nullptr;
    }

    /// Lets the processor fetch a slot that will be asked for soon: entities that
    /// are neighbours in the drawing lie far apart in memory.
    void fetch(std::size_t index) const {
        const auto* slot =
            reinterpret_cast<const char*>(&pages_[index / page_size]->slots[index % page_size]);
        __builtin_prefetch(slot);
        __builtin_prefetch(slot + sizeof(Entity) - 1);
    }

    /// Stores an entity, or empties the slot; returns what was there. Grows
    /// with empty slots as far as needed.
    std::optional<Entity> put(std::size_t index, std::optional<Entity> entity);
    EntityIndex append(Entity entity);
    /// Many at once, on all cores.
    void append_all(std::vector<Entity> entities);
    /// Whether both hold the very same pages, without looking into them.
    bool same(const EntityStore& other) const;
    /// Live entities on pages that another store doesn't share, or has lost.
    std::vector<EntityIndex> apart_from(const EntityStore& other) const;
    void reserve(std::size_t count) { pages_.reserve(count / page_size + 1); }
    /// Adds empty slots until there are `size`.
    void grow(std::size_t size);
    /// Drops the empty slots at the end.
    void shrink();

    /// A store of `count` entities made on all cores: `fill(first, slots)` for
    /// each page, whose first slot has the index `first`.
    static EntityStore build(
        std::size_t count,
        const std::function<void(std::size_t first, std::span<Entity> slots)>& fill);
    static EntityStore of(std::vector<Entity> entities);

    /// Calls `visit(index, entity)` for every live slot, in order.
    template <class Visit>
    void for_each(Visit&& visit) const {
        for (std::size_t first = 0; first < size_; first += page_size) {
            const Page& page = *pages_[first / page_size];
            if (page.live == 0) continue;
            for (std::size_t i = 0; i < page_size; ++i) {
                const Entity& slot = page.slots[i];
                if (slot.live()) visit(static_cast<EntityIndex>(first + i), slot);
            }
        }
    }

    /// Whether some live entity is so; looks on all cores.
    bool any(const std::function<bool(const Entity&)>& test) const;
    /// The live entities that are so, ascending; looks on all cores.
    std::vector<EntityIndex> indices_where(const std::function<bool(const Entity&)>& test) const;

    /// Changes many entities in place, on all cores: `change(index, entity)` for
    /// each live one of the ascending, distinct indices. It may not empty slots.
    void edit_all(const std::vector<EntityIndex>& indices,
                  const std::function<void(EntityIndex, Entity&)>& change);
    /// Empties the slots of ascending, distinct indices.
    void erase_all(const std::vector<EntityIndex>& indices);

    // --- whole pages, for the undo history ---
    std::size_t page_count() const { return pages_.size(); }
    const Shared<Page>& page(std::size_t number) const { return pages_[number]; }
    /// Calls `edit(k, page)` for the k-th of some distinct, existing pages, on all cores.
    void edit_pages(const std::vector<std::size_t>& numbers,
                    const std::function<void(std::size_t, Shared<Page>&)>& edit);

  private:
    /// Calls `edit(page, indices)` for each page on which some of the indices lie.
    void edit_runs(const std::vector<EntityIndex>& indices,
                   const std::function<void(Shared<Page>&, std::span<const EntityIndex>)>& edit);

    std::vector<Shared<Page>> pages_;
    std::size_t size_ = 0;
    std::size_t live_ = 0;
};

/// Cuts ascending indices into runs that lie on one page each: the positions
/// where runs begin, and the end.
std::vector<std::size_t> runs_by_page(std::span<const EntityIndex> indices);

}  // namespace quv
