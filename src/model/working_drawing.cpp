/*
 * Gives a sheet or a block a `Document` of its own to be edited in, and brings the result back to
 * the drawing. Both start from `with_tables_of`, so commands find the drawing's layers, blocks and
 * settings there. For sheets, `take_tables` then copies only the tables that differ. For blocks,
 * `edited_blocks` works out the result without changing either document, and `take_back` applies
 * it through an `EditContext`. `snapshot_document` runs these same two steps on a copy.
 */
#include "model/working_drawing.h"

#include <algorithm>

#include "base/json.h"
#include "model/annotation.h"
#include "model/blocks/blocks.h"
#include "model/layers/layer_names.h"
#include "model/settings.h"

namespace quv::working_drawing {

namespace {

std::vector<Entity> live_entities(const Document& document) {
    std::vector<Entity> entities;
    entities.reserve(document.entities.live_count());
    document.entities.for_each(
        [&](EntityIndex, const Entity& entity) { entities.push_back(entity); });
    return entities;
}

/// Whether two lists have the same objects. Ignores ids, which are new in the block editor, and
/// whether objects are hidden.
bool are_alike(const std::vector<Entity>& before, const std::vector<Entity>& after) {
    // The order counts, too: the same objects in another order are not alike. `is` is taken by
    // value, so the fields to be ignored can be overwritten in the copy.
    return std::ranges::equal(before, after, [](const Entity& was, Entity is) {
        is.id = was.id;
        is.hidden = was.hidden;
        return is == was;
    });
}

}  // namespace

Document with_tables_of(const Document& drawing) {
    Document working;
    working.layers = drawing.layers;
    working.current_layer = drawing.current_layer;
    working.blocks = drawing.blocks;
    working.settings = drawing.settings;
    if (const Json* current = drawing.kept.find("cur")) working.kept.set("cur", *current);
    return working;
}

// --- sheets ------------------------------------------------------------------

Document open_sheet(const Document& drawing, const Layout& layout) {
    Document sheet = with_tables_of(drawing);
    sheet.entities = layout.entities;
    sheet.paper_space = true;
    return sheet;
}

Changes take_tables(Document& drawing, const Document& from) {
    Changes changes;
    // The list and the current layer are copied together even if only one of them differs, so the
    // current layer always comes from the same document as the list.
    if (drawing.current_layer != from.current_layer || drawing.layers != from.layers) {
        drawing.layers = from.layers;
        drawing.current_layer = from.current_layer;
        changes.layers = true;
    }
    if (!drawing.blocks.same(from.blocks)) {
        drawing.blocks = from.blocks;
        changes.blocks = true;
    }
    if (!drawing.settings.same(from.settings)) {
        drawing.settings = from.settings;
        changes.settings = true;
    }
    if (const Document::CurrentProps props = from.current_props();
        drawing.current_props() != props) {
        drawing.set_current_props({props.color, props.lt, props.lw});
        changes.remembered = true;
    }
    return changes;
}

// --- blocks ------------------------------------------------------------------

std::optional<Document> open_block(const Document& drawing, std::string_view name) {
    const Block* block = drawing.blocks.find(name);
    if (!block) return std::nullopt;
    Document editor = with_tables_of(drawing);
    editor.name = "Block Editor: " + std::string(name);
    // New ids in the editor continue from the drawing's next one. Each object is a copy without
    // its old id, so the definition in the drawing stays as it is.
    editor.next_id = drawing.next_id;
    editor.paper_space = blocks::is_for_paper(*block);
    for (Entity entity : block->entities) {
        entity.id = 0;
        editor.push_entity(std::move(entity));
    }
    return editor;
}

EditedBlocks edited_blocks(const Document& drawing, const Document& editor, std::string_view name) {
    EditedBlocks edited{.blocks = drawing.blocks,
                        .layers = {editor.layers, editor.current_layer},
                        .settings = editor.settings,
                        .current_props = editor.current_props()};
    // The result starts with the drawing's definitions, and those of the editor are put on top. A
    // definition that only the drawing has therefore stays.
    for (const BlockMap::Entry& entry : editor.blocks) {
        const Shared<Block>* present = drawing.blocks.shared(entry.name);
        if (!present || !present->same(entry.block)) edited.blocks.put(entry.name, entry.block);
    }

    std::vector<Entity> objects = live_entities(editor);
    // This needs the merged definitions from the loop above. If block A is edited and a new block
    // B shows A, a reference to B inside A is found only because B is already in `edited.blocks`.
    blocks::ShowsBlock leads_back(edited.blocks, name);
    edited.left_out =
        std::erase_if(objects, [&](const Entity& entity) { return leads_back(entity); });
    const Block* previous = drawing.blocks.find(name);
    // The comparison comes after the removal. If the only change was a reference that had to be
    // left out, the old definition stays, but `left_out` still reports the reference.
    if (previous && are_alike(previous->entities, objects)) return edited;
    Block block = blocks::made_in(editor);
    // The new block is made from the editor's document, so the base and the kept data of the
    // former definition have to be carried over.
    if (previous) {
        block.base = previous->base;
        block.kept = previous->kept;
    }
    blocks::set_objects(block, std::move(objects));
    edited.blocks.put(name, Shared<Block>(std::move(block)));
    return edited;
}

void take_back(EditContext& edit, const EditedBlocks& edited, Definitions definitions) {
    // Layers that were renamed in the block editor are renamed in the drawing before its list of
    // layers is replaced. This way, viewports, which refer to layers by name, get the new names,
    // too.
    layer_names::rename_like(edit, edited.layers.layers);
    edit.layers_mut() = edited.layers.layers;
    edit.set_current_layer(edited.layers.current);
    const double scale = setting::number(edited.settings, "annoScale");
    // Must be read before `set_settings`, after which the drawing would already have the new scale
    // and no difference would be found.
    const bool has_other_scale = setting::number(edit.document().settings, "annoScale") != scale;
    edit.set_settings(edited.settings);
    const Document::CurrentProps& props = edited.current_props;
    if (edit.document().current_props() != props) {
        edit.remember_current_props({props.color, props.lt, props.lw});
    }
    if (definitions == Definitions::Save) edit.set_blocks(edited.blocks);
    // Comes last, so that it works on the new settings and, after a save, on the new definitions.
    if (has_other_scale) annotate::add_scale_to_objects(edit, scale);
}

Document snapshot_document(const Document& drawing, const Document& editor, std::string_view name) {
    Document snapshot = drawing;
    UndoRecord step;
    // The undo step belongs to the copy and is dropped at the end, so neither the drawing nor its
    // undo history changes.
    EditContext edit(snapshot, step);
    take_back(edit, edited_blocks(drawing, editor, name), Definitions::Save);
    return snapshot;
}

}  // namespace quv::working_drawing
