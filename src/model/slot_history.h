#pragma once

#include <bitset>
#include <map>
#include <vector>

#include "model/entity_store.h"

namespace quv {

/// What some slots of an `EntityStore` held at one moment. An undo step has a history from before
/// and one from after the step. The slots in a history are called "noted". Of a page with few noted
/// slots the history holds copies of single entities. Of a page with many it holds the whole page,
/// which it usually shares with the drawing and with neighbouring steps.
class SlotHistory {
  public:
    bool empty() const { return pages_.empty(); }
    std::size_t size() const;
    bool holds(std::size_t index) const;
    /// Returns the entity that was in a slot; null if the slot was empty or isn't noted.
    const Entity* find(std::size_t index) const;
    /// Calls `visit(index, entity)` for every noted slot. `entity` is null if the slot was empty.
    template <class Visit>
    void for_each(Visit&& visit) const {
        for (const auto& [number, notes] : pages_) {
            for (std::size_t slot = 0; slot < page_size; ++slot) {
                if (notes.noted[slot]) visit(number * page_size + slot, notes.find(slot));
            }
        }
    }

    /// Notes what a store has in a slot now, unless the slot is noted already.
    void note(const EntityStore& store, std::size_t index);
    /// Notes what a store has in many slots now, on all cores. Leaves out slots that are noted
    /// already. The indices must be ascending and distinct.
    void note_all(const EntityStore& store, const std::vector<EntityIndex>& indices);
    /// Returns a new history with the same slots as this one, and with what a store has in them
    /// now.
    SlotHistory same_slots_of(const EntityStore& store) const;
    /// Whether all noted slots of a store have the noted content now.
    bool is_in(const EntityStore& store) const;
    /// What `add` takes over from another history: all its slots, or only those that aren't noted
    /// here yet.
    enum class Take : std::uint8_t { All, Missing };
    /// Adds noted slots of another history to this one.
    void add(const SlotHistory& other, Take take);

    /// Returns how many bytes this history holds that `other` doesn't hold, too.
    std::size_t bytes_beside(const SlotHistory& other) const;

    /// Writes the noted content back into a store. `present` must have noted what the store has in
    /// these slots now. Where the store shares a whole page with `present`, the page is replaced at
    /// once.
    void restore(EntityStore& store, const SlotHistory& present) const;

  private:
    static constexpr std::size_t page_size = EntityStore::page_size;
    using Page = EntityStore::Page;
    using Slots = std::bitset<page_size>;

    struct PageNotes {
        struct Single {
            std::size_t slot;
            Entity content;
        };
        Slots noted;
        Slots on_page;  // noted slots whose content is in `page`
        Shared<Page> page;
        std::vector<Single> singles;  // copies by slot; a noted slot that was empty has none

        const Entity* find(std::size_t slot) const;
        std::size_t bytes_beside(const PageNotes& other) const;
        void note(const EntityStore& store, std::size_t index);
        void add_single(std::size_t slot, const Entity& content);
        void forget(std::size_t slot);
        void put(std::size_t slot, const Entity* content);
        void restore(Shared<Page>& target, const PageNotes& present) const;
    };
    std::map<std::size_t, PageNotes> pages_;
};

}  // namespace quv
