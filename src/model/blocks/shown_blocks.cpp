#include "model/blocks/shown_blocks.h"

#include <functional>

#include "model/blocks/blocks.h"
#include "model/every_entity.h"

namespace quv {
namespace {

ShownObjects objects_in(const Document& drawing, EntityRun::In where) {
    ShownObjects shown;
    for (const EntityRun& run : entity_runs(drawing)) {
        if (run.in == where) shown.objects.push_back(run.entities);
    }
    return shown;
}

/// The lists of objects grow by those of the blocks that count.
template <class Counts>
void add_blocks(const BlockMap& blocks, ShownObjects& shown, const Counts& counts) {
    for (std::size_t i = 0; i < shown.objects.size(); ++i) {
        const std::span<const Entity> entities = shown.objects[i];
        for (const Entity& entity : entities) {
            const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
            if (!insert || shown.blocks.contains(insert->name.view())) continue;
            const Block* block = blocks.find(insert->name);
            if (!block || !counts(*block)) continue;
            shown.blocks.emplace(insert->name.view());
            shown.objects.emplace_back(block->entities);
        }
    }
}

bool any_block(const Block&) { return true; }

}  // namespace

ShownObjects shown_in(const Document& drawing, ShownIn where) {
    ShownObjects shown =
        objects_in(drawing, where == ShownIn::Model ? EntityRun::In::Model : EntityRun::In::Sheet);
    add_blocks(drawing.blocks, shown, any_block);
    return shown;
}

ShownObjects shown_on_sheets(const Document& drawing) {
    ShownObjects shown = objects_in(drawing, EntityRun::In::Sheet);
    add_blocks(drawing.blocks, shown, std::not_fn(blocks::is_of_attached));
    return shown;
}

ShownObjects shown_elsewhere(const Document& drawing, const ShownObjects& on_sheets) {
    ShownObjects shown = objects_in(drawing, EntityRun::In::Model);
    for (const BlockMap::Entry& entry : drawing.blocks) {
        if (!on_sheets.blocks.contains(entry.name)) shown.objects.push_back(entry.block->entities);
    }
    add_blocks(drawing.blocks, shown, any_block);
    return shown;
}

bool is_drawn_for_paper(const Document& drawing, std::string_view block) {
    const ShownObjects on_sheets = shown_on_sheets(drawing);
    return on_sheets.blocks.contains(block) &&
           !shown_elsewhere(drawing, on_sheets).blocks.contains(block);
}

}  // namespace quv
