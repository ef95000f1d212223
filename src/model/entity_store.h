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

/// The entities of a drawing, each in a slot with a fixed index. Slots lie in pages of 4096. Copies
/// of a store share each page until one of them changes it, so copying a million entities copies
/// only some 250 pointers. Erasing an entity empties its slot and moves no other entity.
class EntityStore {
  public:
    static constexpr std::size_t page_size = 4096;

    struct Page {
        std::array<Entity, page_size> slots;
        std::uint32_t live = 0;

        Page();
        /// Stores an entity in a slot, and returns the previous content.
        Entity put(std::size_t slot, Entity content);
    };
    static Entity empty_slot();
    /// Returns an empty page that all stores share. So pages without entities take no memory.
    static const Shared<Page>& empty_page();

    std::size_t size() const { return size_; }
    std::size_t live_count() const { return live_; }

    /// Returns the entity in a slot; null for an empty slot and for an index beyond the end.
    const Entity* at(std::size_t index) const {
        if (index >= size_) return nullptr;
        const Entity& slot = pages_[index / page_size]->slots[index % page_size];
        return slot.live() ? &slot : nullptr;
    }

    /// Tells the processor to load a slot into its cache, because the slot will be read soon.
    /// Entities that are neighbours in the drawing can lie far apart in memory, and reading them
    /// would otherwise take longer.
    void fetch(std::size_t index) const {
        const auto* slot =
            reinterpret_cast<const char*>(&pages_[index / page_size]->slots[index % page_size]);
        __builtin_prefetch(slot);
        __builtin_prefetch(slot + sizeof(Entity) - 1);
    }

    /// Stores an entity in a slot, or empties the slot if there is no entity. Returns the previous
    /// entity. Adds empty slots if the index is beyond the end.
    std::optional<Entity> put(std::size_t index, std::optional<Entity> entity);
    EntityIndex append(Entity entity);
    /// Appends many entities, on all cores.
    void append_all(std::vector<Entity> entities);
    /// Whether both stores share all their pages. Doesn't compare the entities.
    bool same(const EntityStore& other) const;
    /// Returns the slots whose content may differ between this store and another one. These are all
    /// slots on pages that the stores don't share, except slots that are empty in both.
    std::vector<EntityIndex> slots_that_may_differ(const EntityStore& other) const;
    void reserve(std::size_t count) { pages_.reserve(count / page_size + 1); }
    /// Adds empty slots until there are `size` slots.
    void grow(std::size_t size);
    /// Removes the empty slots at the end.
    void shrink();

    /// Makes a store of `count` entities, on all cores. Calls `fill(first, slots)` for each page.
    /// `fill` writes the entities to `slots`; `first` is the index of the first one.
    static EntityStore build(
        std::size_t count,
        const std::function<void(std::size_t first, std::span<Entity> slots)>& fill);
    static EntityStore of(std::vector<Entity> entities);

    /// Calls `visit(index, entity)` for every entity, in the order of the slots.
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

    /// Whether `test` returns true for any entity. Calls `test` on several threads at once.
    bool any(const std::function<bool(const Entity&)>& test) const;
    /// Returns the ascending indices of the entities for which `test` returns true. Calls `test` on
    /// several threads at once.
    std::vector<EntityIndex> indices_where(const std::function<bool(const Entity&)>& test) const;

    /// Calls `change(index, entity)` for each entity at these indices, on several threads at once.
    /// The indices must be ascending and distinct, and `change` must not erase the entity.
    void edit_all(const std::vector<EntityIndex>& indices,
                  const std::function<void(EntityIndex, Entity&)>& change);
    /// Empties the slots at these indices, which must be ascending and distinct.
    void erase_all(const std::vector<EntityIndex>& indices);

    // --- pages, blocks of 4096 entities, for the undo history ---
    std::size_t page_count() const { return pages_.size(); }
    const Shared<Page>& page(std::size_t number) const { return pages_[number]; }
    /// Calls `edit(k, page)` for the page with the number `numbers[k]`, on several threads at once.
    /// The numbers must be distinct, and the pages must exist.
    void edit_pages(const std::vector<std::size_t>& numbers,
                    const std::function<void(std::size_t, Shared<Page>&)>& edit);

  private:
    /// Calls `edit(page, indices)` for each page that holds some of these indices, with the indices
    /// on that page.
    void edit_runs(const std::vector<EntityIndex>& indices,
                   const std::function<void(Shared<Page>&, std::span<const EntityIndex>)>& edit);

    std::vector<Shared<Page>> pages_;
    std::size_t size_ = 0;
    std::size_t live_ = 0;
};

/// Divides ascending indices into runs that lie on the same page of 4096 slots. Returns the
/// position in `indices` where each run begins, and at last the number of indices: {5, 9, 4100}
/// gives {0, 2, 3}.
std::vector<std::size_t> runs_by_page(std::span<const EntityIndex> indices);

}  // namespace quv
