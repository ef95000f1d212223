/*
 * Stores entities in pages of fixed size, so that an index splits into a page number and a slot.
 * Pages are held through `Shared` and changed through `edit()`, and areas without live entities
 * can refer to one common empty page. Two counts must agree: `live` of each page and `live_` of
 * the store, their sum. Changes to many entities group ascending indices by page with
 * `runs_by_page`, then go through `edit_pages`, which runs one task for each page and corrects
 * `live_` around them.
 */
#include "model/entity_store.h"

#include <algorithm>
#include <atomic>

#include "base/tasks.h"

namespace quv {

Entity EntityStore::empty_slot() {
    Entity slot;
    slot.hidden = Entity::EmptySlot;
    return slot;
}

// A default `Entity` counts as live, so the slots of a new page have to be marked as empty
// explicitly.
EntityStore::Page::Page() { slots.fill(empty_slot()); }

// Updates only the count of the page; callers adjust `live_`. Both entities are examined before
// the exchange, because it moves them.
Entity EntityStore::Page::put(std::size_t slot, Entity content) {
    live += content.live();
    live -= slots[slot].live();
    return std::exchange(slots[slot], std::move(content));
}

const Shared<EntityStore::Page>& EntityStore::empty_page() {
    static const Shared<Page> page = [] {
        Shared<Page> made;
        // `edit()` is called so that the shared object holds an actual page before others refer to
        // it.
        made.edit();
        return made;
    }();
    return page;
}

void EntityStore::grow(std::size_t size) {
    if (size <= size_) return;
    // Rounds up to whole pages: with 4 slots a page, size 9 needs (9 + 3) / 4 = 3 pages. The added
    // entries all refer to the common empty page.
    pages_.resize((size + page_size - 1) / page_size, empty_page());
    size_ = size;
}

// Drops empty slots from the end. With 4 slots a page, size 10 and an empty last page, the size
// goes straight to 8 and the page is removed. If slot 8 is live, the size goes to 9 and the loop
// stops.
void EntityStore::shrink() {
    while (size_ > 0 && !at(size_ - 1)) {
        const bool whole_page = pages_.back()->live == 0;
        size_ = whole_page ? (pages_.size() - 1) * page_size : size_ - 1;
        if (size_ <= (pages_.size() - 1) * page_size) pages_.pop_back();
    }
}

bool EntityStore::same(const EntityStore& other) const {
    return size_ == other.size_ &&
           std::ranges::equal(pages_, other.pages_,
                              [](const auto& a, const auto& b) { return a.same(b); });
}

// Differences are found by page, so a slot can be listed although its entity is equal in both
// stores. A page that one store lacks is treated as the empty page. The indices come out in
// ascending order.
std::vector<EntityIndex> EntityStore::slots_that_may_differ(const EntityStore& other) const {
    std::vector<EntityIndex> apart;
    for (std::size_t number = 0; number < std::max(page_count(), other.page_count()); ++number) {
        const auto page_of = [&](const EntityStore& store) -> const Shared<Page>& {
            return number < store.page_count() ? store.page(number) : empty_page();
        };
        const Shared<Page>&mine = page_of(*this), &theirs = page_of(other);
        if (mine.same(theirs)) continue;
        for (std::size_t slot = 0; slot < page_size; ++slot) {
            if (mine->slots[slot].live() || theirs->slots[slot].live()) {
                apart.push_back(static_cast<EntityIndex>(number * page_size + slot));
            }
        }
    }
    return apart;
}

EntityStore EntityStore::of(std::vector<Entity> entities) {
    return build(entities.size(), [&](std::size_t first, std::span<Entity> slots) {
        std::move(entities.begin() + static_cast<std::ptrdiff_t>(first),
                  entities.begin() + static_cast<std::ptrdiff_t>(first + slots.size()),
                  slots.begin());
    });
}

EntityStore EntityStore::build(std::size_t count,
                               const std::function<void(std::size_t, std::span<Entity>)>& fill) {
    EntityStore store;
    store.pages_.resize((count + page_size - 1) / page_size);
    store.size_ = count;
    tasks::for_each_index(store.pages_.size(), [&](std::size_t number) {
        Page& page = store.pages_[number].edit();
        const std::size_t first = number * page_size;
        // The last page may be used in part: for 10 entities and 4 slots a page, it starts at 8
        // and `fill` gets min(4, 2) = 2 slots. The others stay empty.
        const std::span<Entity> slots(page.slots.data(), std::min(page_size, count - first));
        // New pages consist of empty slots. Marking them as shown lets `fill` set the other fields
        // without touching `hidden`.
        for (Entity& slot : slots) slot.hidden = Entity::Shown;
        fill(first, slots);
        // `fill` writes to the slots directly and may leave some empty, so the count is taken
        // afterwards.
        page.live = static_cast<std::uint32_t>(
            std::count_if(slots.begin(), slots.end(), [](const Entity& e) { return e.live(); }));
    });
    // Added up after the tasks, so that they don't have to share `live_`.
    for (const Shared<Page>& page : store.pages_) store.live_ += page->live;
    return store;
}

void EntityStore::append_all(std::vector<Entity> entities) {
    const std::size_t first = size_, last = size_ + entities.size();
    grow(last);
    std::vector<std::size_t> numbers;
    // Jumps to the start of the next page. With 4 slots a page, first 6 and last 13, `at` is 6, 8
    // and 12, which gives pages 1, 2 and 3.
    for (std::size_t at = first; at < last; at = (at / page_size + 1) * page_size) {
        numbers.push_back(at / page_size);
    }
    edit_pages(numbers, [&](std::size_t k, Shared<Page>& shared) {
        Page& page = shared.edit();
        // The first page may already hold entities before `first`, and the last may not be filled.
        // In the example above, page 1 takes indices 6 and 7.
        const std::size_t begin = std::max(numbers[k] * page_size, first);
        const std::size_t end = std::min((numbers[k] + 1) * page_size, last);
        for (std::size_t i = begin; i < end; ++i) {
            page.put(i % page_size, std::move(entities[i - first]));
        }
    });
}

std::optional<Entity> EntityStore::put(std::size_t index, std::optional<Entity> entity) {
    grow(index + 1);
    // Emptying an empty slot ends here, before `edit()` is called for a page that wouldn't change.
    if (!entity && !at(index)) return std::nullopt;
    Page& page = pages_[index / page_size].edit();
    live_ -= page.live;
    Entity previous = page.put(index % page_size, entity ? std::move(*entity) : empty_slot());
    live_ += page.live;
    // Lets go of a page that has become empty. `page` must not be used after this line.
    if (page.live == 0) pages_[index / page_size] = empty_page();
    if (!previous.live()) return std::nullopt;
    return previous;
}

EntityIndex EntityStore::append(Entity entity) {
    const std::size_t index = size_;
    put(index, std::move(entity));
    return static_cast<EntityIndex>(index);
}

bool EntityStore::any(const std::function<bool(const Entity&)>& test) const {
    // Atomic because tasks for different pages can read and set it. Once it is set, pages that
    // haven't started are skipped.
    std::atomic<bool> found = false;
    tasks::for_each_index(pages_.size(), [&](std::size_t number) {
        if (found || pages_[number]->live == 0) return;
        const auto& slots = pages_[number]->slots;
        if (std::any_of(slots.begin(), slots.end(),
                        [&](const Entity& slot) { return slot.live() && test(slot); })) {
            found = true;
        }
    });
    return found;
}

std::vector<EntityIndex> EntityStore::indices_where(
    const std::function<bool(const Entity&)>& test) const {
    // Each task writes to its own list. Joining the lists in page order keeps the result
    // ascending, as `edit_runs` needs it.
    std::vector<std::vector<EntityIndex>> by_page(pages_.size());
    tasks::for_each_index(pages_.size(), [&](std::size_t number) {
        const Page& page = *pages_[number];
        for (std::size_t i = 0; page.live > 0 && i < page_size; ++i) {
            const Entity& slot = page.slots[i];
            if (!slot.live() || !test(slot)) continue;
            by_page[number].push_back(static_cast<EntityIndex>(number * page_size + i));
        }
    });
    std::vector<EntityIndex> found;
    for (const auto& some : by_page) found.insert(found.end(), some.begin(), some.end());
    return found;
}

void EntityStore::edit_runs(
    const std::vector<EntityIndex>& indices,
    const std::function<void(Shared<Page>&, std::span<const EntityIndex>)>& edit) {
    // `indices` must be ascending for this search. Indices at or beyond the size of the store are
    // ignored.
    const std::span inside(indices.begin(), std::ranges::lower_bound(indices, size_));
    const std::vector<std::size_t> runs = runs_by_page(inside);
    std::vector<std::size_t> numbers;
    for (std::size_t r = 0; r + 1 < runs.size(); ++r) {
        numbers.push_back(indices[runs[r]] / page_size);
    }
    edit_pages(numbers, [&](std::size_t r, Shared<Page>& page) {
        edit(page, inside.subspan(runs[r], runs[r + 1] - runs[r]));
    });
}

// `change` must not turn an entity into an empty slot, because the count of the page isn't updated
// here.
void EntityStore::edit_all(const std::vector<EntityIndex>& indices,
                           const std::function<void(EntityIndex, Entity&)>& change) {
    edit_runs(indices, [&](Shared<Page>& shared, std::span<const EntityIndex> run) {
        Page& page = shared.edit();
        for (const EntityIndex index : run) {
            Entity& entity = page.slots[index % page_size];
            if (entity.live()) change(index, entity);
        }
    });
}

void EntityStore::erase_all(const std::vector<EntityIndex>& indices) {
    edit_runs(indices, [&](Shared<Page>& shared, std::span<const EntityIndex> run) {
        const auto is_live = [&](EntityIndex i) { return shared->slots[i % page_size].live(); };
        // If the run covers all live entities of the page, the common empty page replaces it
        // without an edit. The indices must be distinct, as a repeated one would be counted twice.
        if (std::ranges::count_if(run, is_live) == shared->live) {
            shared = empty_page();
            return;
        }
        Page& page = shared.edit();
        for (const EntityIndex index : run) page.put(index % page_size, empty_slot());
    });
}

// The page numbers must be distinct: each task changes its page alone, and a repeated page would
// be counted twice in `live_`.
void EntityStore::edit_pages(const std::vector<std::size_t>& numbers,
                             const std::function<void(std::size_t, Shared<Page>&)>& edit) {
    const auto live_on_pages = [&] {
        std::size_t live = 0;
        for (const std::size_t number : numbers) live += pages_[number]->live;
        return live;
    };
    live_ -= live_on_pages();
    try {
        tasks::for_each_index(numbers.size(), [&](std::size_t k) {
            Shared<Page>& page = pages_[numbers[k]];
            edit(k, page);
            if (page->live == 0) page = empty_page();
        });
    } catch (...) {  // there was no memory for a page
        // Some pages may have been changed before the failure. Counting again keeps `live_` in
        // step with them.
        live_ += live_on_pages();
        throw;
    }
    live_ += live_on_pages();
}

// Returns where each run starts, followed by the total count. With 4 slots a page, the indices 1,
// 3, 4, 9 give 0, 2, 3, 4: three runs for pages 0, 1 and 2. The indices must be ascending. An
// empty list gives just 0, which means no runs.
std::vector<std::size_t> runs_by_page(std::span<const EntityIndex> indices) {
    std::vector<std::size_t> starts{0};
    while (starts.back() < indices.size()) {
        const auto begin = indices.begin() + static_cast<std::ptrdiff_t>(starts.back());
        const std::size_t page = *begin / EntityStore::page_size;
        const auto end = std::partition_point(begin, indices.end(), [page](EntityIndex index) {
            return index / EntityStore::page_size == page;
        });
        starts.push_back(static_cast<std::size_t>(end - indices.begin()));
    }
    return starts;
}

}  // namespace quv
