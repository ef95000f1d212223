#include "model/every_entity.h"

#include <algorithm>

#include "model/blocks/blocks.h"

namespace quv {

std::vector<EntityRun> entity_runs(const Document& document) {
    std::vector<EntityRun> runs;
    const auto add_pages = [&](EntityRun::In in, std::string_view name, const EntityStore& store) {
        for (std::size_t number = 0; number < store.page_count(); ++number) {
            const EntityStore::Page& page = *store.page(number);
            if (page.live == 0) continue;
            runs.push_back({in, name, page.slots, number * EntityStore::page_size});
        }
    };
    add_pages(EntityRun::In::Model, {}, document.entities);
    for (const Layout& layout : document.layouts) {
        add_pages(EntityRun::In::Sheet, layout.name, layout.entities);
    }
    for (const BlockMap::Entry& entry : document.blocks) {
        runs.push_back({EntityRun::In::Block, entry.name, entry.block->entities});
    }
    return runs;
}

std::vector<EntityRun> own_entity_runs(const Document& document) {
    std::vector<EntityRun> runs = entity_runs(document);
    std::erase_if(runs, [&](const EntityRun& run) {
        return run.in == EntityRun::In::Block &&
               blocks::is_still_attached(document.blocks, *document.blocks.find(run.name));
    });
    return runs;
}

void change_everywhere(EditContext& edit, const std::function<bool(const Entity&)>& concerns,
                       const std::function<void(Entity&)>& change) {
    const Document& document = edit.document();
    edit.change_entities(document.indices_matching(concerns), change);

    for (std::size_t i = 0; i < document.layouts.size(); ++i) {
        const auto concerned = document.layouts[i].entities.indices_where(concerns);
        if (concerned.empty()) continue;
        edit.layouts_mut()[i].entities.edit_all(
            concerned, [&](EntityIndex, Entity& entity) { change(entity); });
    }
    const BlockMap blocks = document.blocks;  // a copy, since `put_block` changes the list
    for (const BlockMap::Entry& entry : blocks) {
        if (std::ranges::none_of(entry.block->entities, concerns)) continue;
        Block changed = *entry.block;
        for (Entity& entity : changed.entities) {
            if (concerns(entity)) change(entity);
        }
        edit.put_block(entry.name, std::move(changed));
    }
}

}  // namespace quv
