/*
 * Prepares block tables ahead of their use and moves them between caches, so that a scene needn't
 * measure the same blocks again. `ComingBlocks` fills a cache of its own, and `hand_over` later
 * moves the result to the scene's cache. `EarlierBlocks` takes the current table out of a cache
 * and can put it back. A table is moved, not copied, so it has one owner at a time.
 */
#include "display/tess/coming_blocks.h"

#include <algorithm>

#include "display/tess/block_parts.h"
#include "display/tess/parts.h"

namespace quv::tess {

ComingBlocks::ComingBlocks(const Document& document) {
    const StyleContext styles = StyleContext::from_document(document, &own_);
    for (const BlockMap::Entry& entry : document.blocks) {
        Entity reference;
        reference.geom = Insert{.name = entry.name};
        if (const BlockFacts* facts = drawn_in_parts(reference, styles)) parts_of(*facts, styles);
    }
}

struct EarlierBlocks::Known {
    std::unique_ptr<const BlockTable> table;
    Props settings;
};
EarlierBlocks::EarlierBlocks() = default;
EarlierBlocks::~EarlierBlocks() = default;
void EarlierBlocks::clear() { known_.clear(); }

void EarlierBlocks::take_from(TessCache& cache, const Props& settings) {
    TessCache::State& state = cache.state();
    const std::lock_guard lock(state.making);
    // Cleared before the table is moved away, so that `current` doesn't keep pointing to a table
    // that this cache no longer owns.
    const BlockTable* current = state.current.exchange(nullptr);
    const auto found = std::ranges::find_if(
        state.tables, [&](const auto& table) { return table && table.get() == current; });
    if (found == state.tables.end()) return;
    current->forget_what_was_drawn();
    constexpr std::size_t most = 2;
    // New entries go to the end, so the first is the oldest.
    if (known_.size() == most) known_.erase(known_.begin());
    known_.push_back({std::move(*found), settings});
    state.tables.erase(found);
}

void EarlierBlocks::bring_back(TessCache& cache, const Document& document) {
    const auto found = std::ranges::find_if(known_, [&](const Known& known) {
        return known.table->describes(document.blocks) && known.settings.same(document.settings);
    });
    if (found == known_.end()) return;
    const std::lock_guard lock(cache.state().making);
    cache.state().coming = std::move(found->table);
    known_.erase(found);
}

void ComingBlocks::hand_over(TessCache& cache) {
    TessCache::State& state = cache.state();
    const std::lock_guard lock(state.making);
    std::vector<std::unique_ptr<const BlockTable>>& tables = own_.state().tables;
    if (tables.empty()) return;
    state.coming = std::move(tables.back());
    // The table was moved out before, so clearing the cache doesn't destroy it.
    own_.clear();
}

}  // namespace quv::tess
