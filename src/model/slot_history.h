#pragma once

#include <bitset>
#include <map>
#include <vector>

#include "model/entity_store.h"

namespace quv {

/// The content that some slots of an `EntityStore` had at one moment. These slots are called
/// "noted". An undo step has two histories: one from before and one from after the step.
///
/// The slots of a store lie in pages of 4096. If few slots of a page are noted, the history has
/// copies of their entities. If many are noted, it keeps the whole page, which it usually shares
/// with the drawing and with neighbouring steps.
class SlotHistory {
  public:
    bool empty() const { return pages_.empty(); }
    std::size_t size() const;
    bool holds(std::size_t index) const;
    /// Returns the entity that was in a slot. Returns null if the slot was empty, or isn't in this
    /// history.
    const Entity* find(std::size_t index) const;
    /// Calls `visit(index, entity)` for every slot of this history. `entity` is null if the slot
    /// was empty.
    template <class Visit>
    void for_each(Visit&& visit) const {
        for (const auto& [number, notes] : pages_) {
            for (std::size_t slot = 0; slot < page_size; ++slot) {
                if (notes.noted[slot]) visit(number * page_size + slot, notes.find(slot));
            }
        }
    }

    /// Stores the present content of a slot, unless this history already has an earlier content of
    /// the slot.
    void note(const EntityStore& store, std::size_t index);
    /// Stores the present content of many slots, on all cores. Skips slots that are in this history
    /// already. The indices must be ascending and distinct.
    void note_all(const EntityStore& store, const std::vector<EntityIndex>& indices);
    /// Returns a new history of the same slots, with the content that they have in `store` now.
    SlotHistory with_content_of(const EntityStore& store) const;
    /// Whether every slot of this history has the same content in `store` as here.
    bool matches(const EntityStore& store) const;
    /// Which slots `add` takes over from another history: all of them, or only those that this
    /// history lacks.
    enum class Take : std::uint8_t { All, Missing };
    /// Copies entities from another history into this one: all, or only missing ones.
    void add(const SlotHistory& other, Take take);

    /// Returns how many bytes this history takes, without the memory that it shares with `other`.
    std::size_t unshared_bytes(const SlotHistory& other) const;

    /// Writes the content of this history back into a store. `present` must be a history of the
    /// same slots with their present content.
    ///
    /// `present` makes this function faster. The store copies a shared page before it changes a
    /// slot of the page. So if the store still shares a page with `present`, the page hasn't
    /// changed since `present` was made, and the whole page can be replaced at once.
    void restore(EntityStore& store, const SlotHistory& present) const;

  private:
    static constexpr std::size_t page_size = EntityStore::page_size;
    using Page = EntityStore::Page;
    using Slots = std::bitset<page_size>;

    /// The part of this history that concerns one page of the entity store, a group of 4096 slots.
    /// A slot is "noted" if this history has stored its earlier content.
    struct PageNotes {
        struct Single {
            std::size_t slot;
            Entity content;
        };
        Slots noted;
        /// The slots whose stored content is in `page`. For all other slots that this history has
        /// stored, the content is in `singles`.
        Slots on_page;
        /// All 4096 slots of the page. Null if few slots are noted; `singles` then has their
        /// content.
        Shared<Page> page;
        /// Copies of single entities, sorted by slot. Slots that were empty have no copy.
        std::vector<Single> singles;

        const Entity* find(std::size_t slot) const;
        std::size_t unshared_bytes(const PageNotes& other) const;
        void note(const EntityStore& store, std::size_t index);
        void add_single(std::size_t slot, const Entity& content);
        void forget(std::size_t slot);
        void put(std::size_t slot, const Entity* content);
        void restore(Shared<Page>& target, const PageNotes& present) const;
    };
    std::map<std::size_t, PageNotes> pages_;
};

}  // namespace quv
