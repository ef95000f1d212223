/*
 * Remembers what slots of an entity store held and can write it back. The public methods split an
 * index into a page number and a slot, so index 8203 is slot 11 of page 2, and leave the details
 * to the `PageNotes` of that page. `note` and `note_all` keep the first content that they see of a
 * slot, `with_content_of` builds the counterpart with the store's present content, and `restore`
 * works with both. Methods that spread work over the cores first collect pointers to the map's
 * entries in one thread, and then each task handles one page.
 */
#include "model/slot_history.h"

#include <algorithm>
#include <atomic>

#include "base/tasks.h"
#include "model/payload.h"

namespace quv {

namespace {

/// The largest number of entities that a history copies one by one from the same page, a group of
/// 4096 slots. If a history needs more of them, it keeps the whole page. A page takes 450 KB, but
/// usually no extra memory, because the history shares it with the drawing or with another undo
/// step.
constexpr std::size_t singles_limit = 1024;

/// Whether two entities are equal for the user. An entity that has lost its only property has an
/// empty map of properties, and equals one without a map.
bool reads_alike(const Entity& a, const Entity& b) {
    if (a == b) return true;
    if (!a.props.empty() || !b.props.empty()) return false;
    // Both maps are empty here, but still compare as different. Giving the copy the map of `a`
    // removes this difference, so the last comparison decides by all other members.
    Entity other = b;
    other.props = a.props;
    return a == other;
}

}  // namespace

// Returns null for an empty slot and also for one that isn't noted. Callers that must tell these
// apart have to test `noted`.
const Entity* SlotHistory::PageNotes::find(std::size_t slot) const {
    if (on_page[slot]) {
        const Entity& content = page->slots[slot];
        return content.live() ? &content : nullptr;
    }
    const auto found =
        std::lower_bound(singles.begin(), singles.end(), slot,
                         [](const Single& s, std::size_t at) { return s.slot < at; });
    return found != singles.end() && found->slot == slot ? &found->content : nullptr;
}

// The slot must not have a copy yet, because this function doesn't look for one. Inserting can
// move the other copies, so pointers from `find` may become invalid.
void SlotHistory::PageNotes::add_single(std::size_t slot, const Entity& content) {
    const auto place =
        std::upper_bound(singles.begin(), singles.end(), slot,
                         [](std::size_t at, const Single& s) { return at < s.slot; });
    singles.insert(place, {slot, content});
}

void SlotHistory::PageNotes::forget(std::size_t slot) {
    if (!noted[slot]) return;
    noted.reset(slot);
    on_page.reset(slot);
    std::erase_if(singles, [=](const Single& single) { return single.slot == slot; });
}

// Replaces what is stored for a slot; null stores it as empty. `content` must not point into
// `singles` of this object, because `forget` erases the old copy before the new one is made.
void SlotHistory::PageNotes::put(std::size_t slot, const Entity* content) {
    forget(slot);
    if (content) add_single(slot, *content);
    noted.set(slot);
}

void SlotHistory::PageNotes::note(const EntityStore& store, std::size_t index) {
    const std::size_t slot = index % page_size;
    if (noted[slot]) return;
    const Entity* content = store.at(index);
    // The first 1024 entities are copied. The next one makes the history keep the page, while the
    // earlier copies stay in `singles`. An empty slot needs no copy: as long as there is no page,
    // its bit in `noted` is enough.
    if (!page && content && singles.size() < singles_limit) {
        add_single(slot, *content);
    } else if (content || page) {
        // If this history has stored the whole page of slots before, it already has the content of
        // this slot. The slot hasn't changed since then, or else it would be marked in `noted`.
        if (!page) page = store.page(index / page_size);
        on_page.set(slot);
    }
    // Marks the slot as stored in this history only after its content was copied. If the slot were
    // marked first, and copying failed for lack of memory, the history would say that the slot was
    // empty.
    noted.set(slot);
}

void SlotHistory::PageNotes::restore(Shared<Page>& target, const PageNotes& present) const {
    Slots left = noted;
    // The page may replace the target in two cases: every slot is noted, so nothing else can get
    // lost, or the target is still the page that `present` shares. Otherwise, slots that aren't
    // noted could have newer content, which must survive.
    if (page && (noted.all() || target.same(present.page))) {
        target = page;
        // Slots outside `on_page` must still be written one by one. They may have been noted
        // before the page was stored, so the page can have later content for them.
        left &= ~on_page;
    }
    if (left.none()) return;
    // All 4096 slots are still to be written and no copy exists, so all of them were empty. The
    // shared empty page saves the memory of a page of its own.
    if (left.all() && singles.empty()) {
        target = EntityStore::empty_page();
        return;
    }
    Page& own = target.edit();
    for (std::size_t slot = 0; slot < page_size; ++slot) {
        if (!left[slot]) continue;
        const Entity* content = find(slot);
        own.put(slot, content ? *content : EntityStore::empty_slot());
    }
}

std::size_t SlotHistory::PageNotes::unshared_bytes(const PageNotes& other) const {
    std::size_t bytes = singles.size() * sizeof(Single);
    // The empty page is shared by all its users, so it costs this history nothing.
    if (page && !page.same(other.page) && !page.same(EntityStore::empty_page())) {
        bytes += sizeof(Page);
    }
    for (std::size_t slot = 0; slot < page_size; ++slot) {
        const Entity* mine = noted[slot] ? find(slot) : nullptr;
        if (!mine) continue;
        const Payload payload = payload_of(mine->geom);
        if (payload.bytes == 0) continue;
        const Entity* theirs = other.noted[slot] ? other.find(slot) : nullptr;
        // Entities can share the memory of their geometry even if the entities themselves are
        // separate copies. This memory counts unless the other history has the same address in the
        // same slot.
        if (!theirs || payload_of(theirs->geom).where != payload.where) bytes += payload.bytes;
    }
    return bytes;
}

std::size_t SlotHistory::unshared_bytes(const SlotHistory& other) const {
    // Stands in for pages that the other history lacks, so that everything on them counts as
    // unshared.
    static const PageNotes nothing;
    std::vector<std::pair<const PageNotes*, const PageNotes*>> pairs;
    for (const auto& [number, notes] : pages_) {
        const auto theirs = other.pages_.find(number);
        pairs.emplace_back(&notes, theirs == other.pages_.end() ? &nothing : &theirs->second);
    }
    std::atomic<std::size_t> bytes = 0;
    tasks::for_each_index(pairs.size(), [&](std::size_t k) {
        bytes += pairs[k].first->unshared_bytes(*pairs[k].second);
    });
    return bytes;
}

// Counts noted slots, including those that were empty.
std::size_t SlotHistory::size() const {
    std::size_t count = 0;
    for (const auto& [number, notes] : pages_) count += notes.noted.count();
    return count;
}

bool SlotHistory::holds(std::size_t index) const {
    const auto notes = pages_.find(index / page_size);
    return notes != pages_.end() && notes->second.noted[index % page_size];
}

const Entity* SlotHistory::find(std::size_t index) const {
    const auto notes = pages_.find(index / page_size);
    return notes == pages_.end() ? nullptr : notes->second.find(index % page_size);
}

void SlotHistory::note(const EntityStore& store, std::size_t index) {
    pages_[index / page_size].note(store, index);
}

void SlotHistory::note_all(const EntityStore& store, const std::vector<EntityIndex>& indices) {
    const std::vector<std::size_t> runs = runs_by_page(indices);
    std::vector<PageNotes*> notes;
    for (std::size_t r = 0; r + 1 < runs.size(); ++r) {
        // Entries are created before the parallel part, because inserting into the map isn't
        // possible from several threads at once. Pointers to entries of a `std::map` stay valid
        // while others are inserted.
        notes.push_back(&pages_[indices[runs[r]] / page_size]);
    }
    tasks::for_each_index(notes.size(), [&](std::size_t r) {
        const std::size_t number = indices[runs[r]] / page_size;
        // With more than 1024 indices on a page, the page is stored first. `note` then only marks
        // slots in `on_page`, instead of copying 1024 entities before it turns to the page.
        const bool many = runs[r + 1] - runs[r] > singles_limit;
        if (many && !notes[r]->page && number < store.page_count())
            notes[r]->page = store.page(number);
        for (std::size_t i = runs[r]; i < runs[r + 1]; ++i) notes[r]->note(store, indices[i]);
    });
}

SlotHistory SlotHistory::with_content_of(const EntityStore& store) const {
    SlotHistory history;
    std::vector<std::pair<const PageNotes*, PageNotes*>> pairs;
    std::vector<std::size_t> numbers;
    for (const auto& [number, notes] : pages_) {
        pairs.emplace_back(&notes, &history.pages_[number]);
        numbers.push_back(number);
    }
    tasks::for_each_index(pairs.size(), [&](std::size_t k) {
        const auto& [mine, theirs] = pairs[k];
        if (mine->noted.count() > singles_limit && numbers[k] < store.page_count()) {
            theirs->page = store.page(numbers[k]);
            theirs->noted = mine->noted;
            // Slots that are empty in the store are marked too. `find` recognizes them on the
            // page, because their entities aren't live.
            theirs->on_page = mine->noted;
            return;
        }
        for (std::size_t slot = 0; slot < page_size; ++slot) {
            if (mine->noted[slot]) theirs->note(store, numbers[k] * page_size + slot);
        }
    });
    return history;
}

bool SlotHistory::matches(const EntityStore& store) const {
    std::vector<const decltype(pages_)::value_type*> pages;
    for (const auto& page : pages_) pages.push_back(&page);
    std::atomic<bool> same = true;
    tasks::for_each_index(pages.size(), [&](std::size_t k) {
        const auto& [number, notes] = *pages[k];
        // `same` is shared by all tasks, so the first difference also ends the loops over the
        // other pages.
        for (std::size_t slot = 0; slot < page_size && same; ++slot) {
            if (!notes.noted[slot]) continue;
            const Entity *before = notes.find(slot), *now = store.at(number * page_size + slot);
            // Equal pointers mean that both are empty or that both lie on the same shared page, so
            // nothing needs to be compared. If just one is null, the slot was filled or emptied.
            if (before != now && (!before || !now || !reads_alike(*before, *now))) same = false;
        }
    });
    return same;
}

void SlotHistory::add(const SlotHistory& other, Take take) {
    for (const auto& [number, theirs] : other.pages_) {
        const auto [place, is_new] = pages_.try_emplace(number, theirs);
        if (is_new) continue;
        PageNotes& mine = place->second;
        const Slots taken = take == Take::All ? theirs.noted : theirs.noted & ~mine.noted;
        // If nothing of `mine` would remain, the other notes are taken over whole, which shares
        // their page instead of copying entities. For example, if `mine` notes slots 3 and 7 and
        // `theirs` 3, 7 and 9, `All` replaces everything, but `Missing` copies only slot 9.
        if ((mine.noted & ~taken).none()) {
            mine = theirs;
            continue;
        }
        for (std::size_t slot = 0; slot < page_size; ++slot) {
            if (taken[slot]) mine.put(slot, theirs.find(slot));
        }
    }
}

void SlotHistory::restore(EntityStore& store, const SlotHistory& present) const {
    if (empty()) return;
    static const PageNotes nothing;
    std::vector<std::pair<const PageNotes*, const PageNotes*>> pairs;
    std::vector<std::size_t> numbers;
    for (const auto& [number, notes] : pages_) {
        const auto other = present.pages_.find(number);
        pairs.emplace_back(&notes, other == present.pages_.end() ? &nothing : &other->second);
        numbers.push_back(number);
    }
    // The store grows only as far as the last noted slot. If that is slot 10 of page 2, the store
    // needs 2 * 4096 + 10 + 1 = 8203 slots. The map is sorted, so the last pair has the highest
    // page.
    std::size_t last = page_size - 1;
    while (!pairs.back().first->noted[last]) --last;
    store.grow(numbers.back() * page_size + last + 1);
    store.edit_pages(numbers, [&](std::size_t k, Shared<EntityStore::Page>& page) {
        pairs[k].first->restore(page, *pairs[k].second);
    });
}

}  // namespace quv
