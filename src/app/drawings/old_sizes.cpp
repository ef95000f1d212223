#include "app/drawings/old_sizes.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "app/app.h"
#include "app/drawings/left_dimensions.h"
#include "base/text.h"
#include "display/tess/block_table.h"
#include "model/blocks/blocks.h"
#include "model/every_entity.h"
#include "model/working_drawing.h"

namespace quv {
namespace {

/// Of those in `told` the command has said that they were left out.
std::size_t count_in_step(const Space& space, const UndoRecord& step, Picks told,
                          DisplayToggles toggles) {
    const Document& document = space.doc;
    const StyleContext& styles = space.scene.styles(document, toggles);
    std::vector<ObjectChange> changes;
    step.before.for_each([&](std::size_t index, const Entity* before) {
        if (!before) return;
        const Entity* now = document.entity(index);
        if (now && now->id != before->id) now = nullptr;
        changes.push_back({before, now});
    });
    if (changes.empty()) return 0;
    const auto is_dimension = [](const ObjectChange& change) { return change.before->dim(); };
    const bool only_dimensions = std::ranges::all_of(changes, is_dimension);
    const auto count = std::ranges::count_if(changes, [&](const ObjectChange& change) {
        const Dim *before = change.before->dim(), *now = change.now ? change.now->dim() : nullptr;
        return before && now &&
               (has_old_text(*before, *now, styles) ||
                (!only_dimensions && has_lost_line(*before, *now, styles)));
    });
    std::ranges::sort(told);
    std::vector<EntityIndex> left =
        document.indices_matching([](const Entity& entity) { return entity.dim() != nullptr; });
    std::erase_if(left, [&](EntityIndex index) {
        const Entity* before = step.before.find(index);
        const bool has_changed =
            step.before.holds(index) && (!before || before->geom != document.entity(index)->geom);
        return has_changed || std::ranges::binary_search(told, index);
    });
    return count + count_left_behind({document, space.scene, styles}, left, changes);
}

// --- in blocks -------------------------------------------------------------------------

/// The editor has numbered the objects of a block in their order.
ChangedBlock edited_block(const OpenBlock& editor, const Block& before, const Block& now) {
    std::unordered_map<std::uint64_t, const Entity*> by_id;
    for (const Entity& entity : now.entities) by_id.emplace(entity.id, &entity);
    ChangedBlock changed{&before, {}};
    for (std::size_t slot = 0; slot < before.entities.size(); ++slot) {
        const auto found = by_id.find(editor.first_id + slot);
        changed.now.push_back(found == by_id.end() ? nullptr : found->second);
    }
    return changed;
}

/// Of blocks that others show: the one that was edited, and those of attached drawings.
ChangedBlocks changed_blocks(const Drawing& on, const BlockMap& before,
                             const StyleContext& styles) {
    const OpenBlock* editor = on.block && on.shown != Drawing::Shown::Block ? &*on.block : nullptr;
    ChangedBlocks changed;
    for (const BlockMap::Entry& entry : before) {
        const Block &was = *entry.block, *is = on.model.doc.blocks.find(entry.name);
        if (!is || &was == is) continue;
        if (editor && editor->name == entry.name) {
            changed.emplace(entry.name, edited_block(*editor, was, *is));
        } else if (blocks::is_of_attached(was)) {
            auto reloaded = reloaded_block(was, *is, styles);
            if (reloaded) changed.emplace(entry.name, std::move(*reloaded));
        }
    }
    return changed;
}

/// Where references show another block now, and dimensions may measure them.
std::vector<EntityRun> runs_beside(const Document& drawing, const ChangedBlocks& changed) {
    struct Seen {
        EntityRun run;
        bool dimension = false, reference = false;
    };
    const BlockSet showing = blocks_showing(drawing.blocks, names_of(changed));
    const std::vector<EntityRun> runs = own_entity_runs(drawing);
    const auto look = [&](const Entity& entity, const EntityRun&, Seen& seen) {
        const Insert* insert = entity.as<Insert>();
        seen.dimension |= entity.dim() != nullptr;
        seen.reference |= insert && showing.contains(insert->name.view());
    };
    const std::vector<Seen> found = look_through<Seen>(runs, look);
    std::map<std::pair<EntityRun::In, std::string_view>, Seen> places;
    for (std::size_t i = 0; i < runs.size(); ++i) {
        Seen& all = places[{runs[i].in, runs[i].name}];
        all.run = runs[i];
        all.dimension |= found[i].dimension;
        all.reference |= found[i].reference;
    }
    std::vector<EntityRun> both;
    for (const auto& [place, seen] : places) {
        const bool is_new = seen.run.in == EntityRun::In::Block && changed.contains(seen.run.name);
        if (seen.dimension && seen.reference && !is_new) both.push_back(seen.run);
    }
    return both;
}

std::size_t count_beside(const Document& document, const Scene& scene, const ChangedBlocks& blocks,
                         DisplayToggles toggles) {
    const StyleContext& styles = scene.styles(document, toggles);
    const Parts parts(styles, blocks);
    std::vector<ObjectChange> changes;
    document.entities.for_each([&](EntityIndex, const Entity& entity) {
        if (parts.shows_changed(entity)) changes.push_back({&entity, &entity});
    });
    const std::vector<EntityIndex> dimensions =
        document.indices_matching([](const Entity& entity) { return entity.dim() != nullptr; });
    return count_left_behind({document, scene, styles}, dimensions, changes, blocks);
}

/// What isn't open has no scene yet.
std::size_t count_beside(const Document& document, const ChangedBlocks& blocks,
                         DisplayToggles toggles, TessCache& known) {
    Scene scene;
    tess::learn_blocks(scene.cache(), known);
    scene.rebuild(document, {}, toggles);
    return count_beside(document, scene, blocks, toggles);
}

std::size_t count_beside_blocks(Drawing& on, const BlockMap& before, DisplayToggles toggles) {
    const Document& drawing = on.model.doc;
    TessCache& known = on.model.scene.cache();
    const ChangedBlocks blocks =
        changed_blocks(on, before, on.model.scene.styles(drawing, toggles));
    if (blocks.empty()) return 0;
    std::size_t count = 0;
    for (const EntityRun& run : runs_beside(drawing, blocks)) {
        if (run.in == EntityRun::In::Model) {
            count += count_beside(drawing, on.model.scene, blocks, toggles);
        } else if (run.in == EntityRun::In::Block) {
            count += count_beside(*working_drawing::open_block(drawing, run.name), blocks, toggles,
                                  known);
        } else {
            const auto layout = std::ranges::find(drawing.layouts, run.name, &Layout::name);
            count +=
                count_beside(working_drawing::open_sheet(drawing, *layout), blocks, toggles, known);
        }
    }
    return count;
}

}  // namespace

void tell_old_sizes(App& app, UndoRecord& step) {
    if (step.growth != 1) return;  // all of it counts in another unit
    Drawing& on = app.drawing();
    std::size_t count = count_in_step(on.space_of(step), step, app.left_out, app.toggles);
    if (step.blocks) count += count_beside_blocks(on, step.blocks->before, app.toggles);
    // A number that is dragged makes many edits of one step.
    if (count <= std::exchange(step.old_sizes, std::max(step.old_sizes, count))) return;
    app.say(message("{} dimension{} still show{} the old size.", count, plural(count),
                    count == 1 ? "s" : ""));
}

}  // namespace quv
