/*
 * Lists the entities of the model, the sheets and the blocks as spans, and edits matching entities
 * in all three places. The spans point into the document's own pages and blocks, so building them
 * copies no entity. `change_everywhere` doesn't use the spans, because the model, a sheet and a
 * block are each changed through a different call of the `EditContext`.
 */
#include "model/every_entity.h"

#include <algorithm>

#include "model/blocks/blocks.h"

namespace quv {

std::vector<EntitySpan> entity_spans(const Document& document) {
    std::vector<EntitySpan> spans;
    const auto add_pages = [&](EntitySpan::In in, std::string_view name, const EntityStore& store) {
        for (std::size_t number = 0; number < store.page_count(); ++number) {
            const EntityStore::Page& page = *store.page(number);
            if (page.live == 0) continue;
            // Page 2 starts at index 8192, so `entities[5]` there is entity 8197. The span covers
            // all 4096 slots of the page, so readers must skip the empty ones.
            spans.push_back({in, name, page.slots, number * EntityStore::page_size});
        }
    };
    add_pages(EntitySpan::In::Model, {}, document.entities);
    for (const Layout& layout : document.layouts) {
        add_pages(EntitySpan::In::Sheet, layout.name, layout.entities);
    }
    for (const BlockMap::Entry& entry : document.blocks) {
        spans.push_back({EntitySpan::In::Block, entry.name, entry.block->entities});
    }
    return spans;
}

std::vector<EntitySpan> own_entity_spans(const Document& document) {
    std::vector<EntitySpan> spans = entity_spans(document);
    // The result of `find` can be dereferenced unchecked, since each block span took its name from
    // this same list.
    std::erase_if(spans, [&](const EntitySpan& span) {
        return span.in == EntitySpan::In::Block &&
               blocks::is_still_attached(document.blocks, *document.blocks.find(span.name));
    });
    return spans;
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
            // `none_of` only showed that at least one entity matches, so each is tested again.
            if (concerns(entity)) change(entity);
        }
        edit.put_block(entry.name, std::move(changed));
    }
}

}  // namespace quv
