#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/tasks.h"
#include "model/entity.h"

namespace quv {

using EntityIndex = std::uint32_t;

/// The slots of a drawing, in pages that copies share until one of them edits
/// a page: copying a drawing of a million objects copies some 250 words.
/// Erasing empties a slot and never moves the others.
class EntityStore {
  public:
    static constexpr std::size_t page_size = 4096;

    std::size_t size() const { return size_; }
    std::size_t live_count() const { return live_; }

    /// The entity in a slot; null for an empty slot and beyond the end.
    const Entity* at(std::size_t index) const {
        if (index >= size_) return nullptr;
        const Entity& slot = (*pages_[index / page_size])[index % page_size];
        return slot.live() ? &slot : nullptr;
    }

    /// Stores an entity, or empties the slot; returns what was there. Grows
    /// with empty slots as far as needed.
    std::optional<Entity> put(std::size_t index, std::optional<Entity> entity);
    EntityIndex append(Entity entity);
    void reserve(std::size_t count);

    /// A store of `count` entities made on all cores: `fill(first, slots)` for
    /// each page, whose first slot has the index `first`.
    template <class Fill>
    static EntityStore build(std::size_t count, const Fill& fill) {
        EntityStore store;
        store.pages_.resize((count + page_size - 1) / page_size);
        store.size_ = count;
        std::atomic<std::size_t> live = 0;
        tasks::for_each_index(store.pages_.size(), [&](std::size_t number) {
            const std::size_t first = number * page_size;
            const std::span<Entity> page = store.pages_[number].edit();
            const std::span<Entity> slots = page.first(std::min(page_size, count - first));
            for (Entity& unused : page.subspan(slots.size())) unused.hidden = Entity::EmptySlot;
            fill(first, slots);
            live += std::count_if(slots.begin(), slots.end(),
                                  [](const Entity& entity) { return entity.live(); });
        });
        store.live_ = live;
        return store;
    }

    /// Calls `visit(index, entity)` for every live slot, in order.
    template <class Visit>
    void for_each(Visit&& visit) const {
        for (std::size_t i = 0; i < size_; ++i) {
            if (const Entity* entity = at(i)) visit(static_cast<EntityIndex>(i), *entity);
        }
    }

    /// Changes many entities in place, on all cores: `change(index, entity)` for
    /// each of the ascending, distinct, live indices.
    template <class Change>
    void edit_all(const std::vector<EntityIndex>& indices, const Change& change);

  private:
    using Page = std::array<Entity, page_size>;
    Entity& own_slot(std::size_t index);

    std::vector<Shared<Page>> pages_;
    std::size_t size_ = 0;
    std::size_t live_ = 0;
};

}  // namespace quv
