/*
 * Keeps blocks by name in a table of two parts: a list of entries, which gives the order, and an
 * index from each name to its position in that list. Lookups by name go through the index, and
 * each change must keep both parts in step. The two functions after the map search nested blocks
 * and copy a block with other layers and names.
 */
#include "model/document.h"

namespace quv {

const std::vector<BlockMap::Entry>& BlockMap::entries() const {
    static const std::vector<Entry> none;
    return table_ ? table_->entries : none;
}

// The pointer leads into the entry list, so a later `put` or `erase` can make it invalid.
const Shared<Block>* BlockMap::shared(std::string_view name) const {
    if (!table_) return nullptr;
    const auto place = table_->places.find(name);
    return place == table_->places.end() ? nullptr : &table_->entries[place->second].block;
}

const Block* BlockMap::find(std::string_view name) const {
    const Shared<Block>* block = shared(name);
    return block ? block->get() : nullptr;
}

void BlockMap::put(std::string_view name, Shared<Block> block) {
    Table& table = table_.edit();
    // The size before the insertion is the position that a new entry gets. A known name keeps its
    // position, and only its block is replaced.
    const auto [place, added] = table.places.try_emplace(std::string(name), table.entries.size());
    if (added) {
        table.entries.push_back({std::string(name), std::move(block)});
    } else {
        table.entries[place->second].block = std::move(block);
    }
}

bool BlockMap::erase(std::string_view name) {
    if (!shared(name)) return false;
    Table& table = table_.edit();
    const auto place = table.places.find(name);
    const std::size_t gap = place->second;
    table.places.erase(place);
    table.entries.erase(table.entries.begin() + static_cast<std::ptrdiff_t>(gap));
    // Closes the gap in the index: if position 1 of 0 to 3 is erased, 2 and 3 become 1 and 2, and
    // 0 stays.
    for (auto& [other, position] : table.places) position -= position > gap;
    return true;
}

bool is_or_has_wipeout(const Entity& entity, const BlockMap& blocks) {
    const Insert* reference = entity.as<Insert>();
    if (!reference) return entity.as<Wipeout>();
    std::vector<std::string_view> waiting{reference->name};
    std::set<std::string_view> seen;
    while (!waiting.empty()) {
        const std::string_view name = waiting.back();
        waiting.pop_back();
        // A name seen before is skipped, so blocks that contain themselves can't keep the loop
        // running.
        const Block* block = seen.insert(name).second ? blocks.find(name) : nullptr;
        if (!block) continue;
        for (const Entity& inner : block->entities) {
            if (inner.as<Wipeout>()) return true;
            if (const Insert* insert = inner.as<Insert>()) waiting.push_back(insert->name);
        }
    }
    return false;
}

Block copy_remapped(const Block& block, std::span<const std::uint32_t> layer_map,
                    std::uint32_t other_layer, const BlockNames& names) {
    Block copy = block;
    for (Entity& entity : copy.entities) {
        // With a `layer_map` of {4, 7}, layer 1 becomes 7. Layer 2 lies past the end, so it
        // becomes `other_layer`.
        entity.layer = entity.layer < layer_map.size() ? layer_map[entity.layer] : other_layer;
        Insert* insert = std::get_if<Insert>(&entity.geom);
        if (!insert) continue;
        const auto renamed = names.find(insert->name.view());
        if (renamed != names.end()) insert->name = renamed->second;
    }
    return copy;
}

}  // namespace quv
