#pragma once

#include <bitset>
#include <map>
#include <vector>

#include "model/entity_store.h"

namespace quv {

/// The content of some slots of a store at one moment, by ascending index. Of a
/// page where many slots are noted it holds the page itself, shared with the
/// drawing and with the steps before and after; elsewhere it holds single copies.
class SlotHistory {
  public:
    bool empty() const { return pages_.empty(); }
    std::size_t size() const;
    bool holds(std::size_t index) const;
    /// The content noted for a slot; null when it was empty, or was not noted.
    const Entity* find(std::size_t index) const;
    /// Calls `visit(index, content)` for every noted slot; null for an empty one.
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
    /// The same for ascending, distinct indices, on all cores.
    void note_all(const EntityStore& store, const std::vector<EntityIndex>& indices);
    /// What a store has now in the slots that this history notes.
    SlotHistory same_slots_of(const EntityStore& store) const;
    /// Whether a store has these contents.
    bool is_in(const EntityStore& store) const;
    /// Takes over what another history notes: all of it, or only slots without a note.
    enum class Take : std::uint8_t { All, Missing };
    void add(const SlotHistory& other, Take take);

    /// The memory that this history holds and `other` does not.
    std::size_t bytes_beside(const SlotHistory& other) const;

    /// Writes the noted contents into a store that is, in these slots, as
    /// `present` says: pages that it shares with `present` are exchanged whole.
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
        Slots on_page;  // noted slots whose content stands in `page`
        Shared<Page> page;
        std::vector<Single> singles;  // ascending; a noted slot found nowhere was empty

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
