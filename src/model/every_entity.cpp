#include "model/every_entity.h"

#include <algorithm>

namespace quv {

std::vector<EntityRun> entity_runs(const Document& document) {
    std::vector<EntityRun> runs;
    const EntityStore& model = document.entities;
    for (std::size_t number = 0; number < model.page_count(); ++number) {
        const EntityStore::Page& page = *model.page(number);
        if (page.live == 0) continue;
        runs.push_back({EntityRun::In::Model, {}, page.slots, number * EntityStore::page_size});
    }
    for (const Layout& layout : document.layouts) {
        runs.push_back({EntityRun::In::Sheet, layout.name, layout.entities});
    }
    for (const BlockMap::Entry& entry : document.blocks) {
        runs.push_back({EntityRun::In::Block, entry.name, entry.block->entities});
    }
    return runs;
}

void change_everywhere(EditContext& edit, const std::function<bool(const Entity&)>& concerns,
                       const std::function<void(Entity&)>& change) {
    const Document& document = edit.document();
    edit.change_entities(document.indices_matching(concerns), change);

    const auto any = [&](const std::vector<Entity>& entities) {
        return std::ranges::any_of(entities, concerns);
    };
    const auto change_list = [&](std::vector<Entity>& entities) {
        for (Entity& entity : entities) {
            if (concerns(entity)) change(entity);
        }
    };
    if (std::ranges::any_of(document.layouts, any, &Layout::entities)) {
        for (Layout& layout : edit.layouts_mut()) change_list(layout.entities);
    }
    const BlockMap blocks = document.blocks;  // as they were before the first change
    for (const BlockMap::Entry& entry : blocks) {
        if (!any(entry.block->entities)) continue;
        Block changed = *entry.block;
        change_list(changed.entities);
        edit.put_block(entry.name, std::move(changed));
    }
}

}  // namespace quv
