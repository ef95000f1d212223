#include "model/working_drawing.h"

#include <algorithm>

#include "base/json.h"
#include "model/blocks.h"
#include "model/layer_names.h"

namespace quv::working_drawing {

namespace {

std::vector<Entity> live_entities(const Document& document) {
    std::vector<Entity> entities;
    entities.reserve(document.entities.live_count());
    document.entities.for_each(
        [&](EntityIndex, const Entity& entity) { entities.push_back(entity); });
    return entities;
}

/// Which slots of a sheet are live, with the position that each has among them.
/// A tree of partial sums: positions stay quick when steps touch everything.
class LiveSlots {
  public:
    explicit LiveSlots(const EntityStore& entities) : live_(entities.size()), sums_(live_.size()) {
        entities.for_each([this](EntityIndex index, const Entity&) { set(index, true); });
    }
    void set(std::size_t slot, bool live) {
        if (slot >= live_.size() || live_[slot] == live) return;
        live_[slot] = live;
        for (std::size_t i = slot; i < sums_.size(); i |= i + 1) sums_[i] += live ? 1 : -1;
    }
    /// The number of live slots before this one.
    std::size_t position(std::size_t slot) const {
        std::ptrdiff_t count = 0;
        for (std::size_t i = slot; i > 0; i &= i - 1) count += sums_[i - 1];
        return static_cast<std::size_t>(count);
    }

  private:
    std::vector<bool> live_;
    std::vector<std::ptrdiff_t> sums_;
};

/// Rewrites the slots that a record names into positions in the sheet's list,
/// and takes the live slots back (or on) to the other side of the step.
void name_positions(UndoRecord& record, Half present_half, LiveSlots& live, std::size_t layout) {
    const bool after_is_present = present_half == Half::After;
    SlotHistory& present = after_is_present ? record.after : record.before;
    SlotHistory& absent = after_is_present ? record.before : record.after;

    SlotHistory present_positions;
    present.for_each([&](std::size_t slot, const Entity* content) {
        if (content) present_positions.put(live.position(slot), content);
    });
    present.for_each([&](std::size_t slot, const Entity* content) {
        if (content) live.set(slot, false);
    });
    absent.for_each([&](std::size_t slot, const Entity* content) {
        if (content) live.set(slot, true);
    });
    SlotHistory absent_positions;
    absent.for_each([&](std::size_t slot, const Entity* content) {
        if (content) absent_positions.put(live.position(slot), content);
    });
    present = std::move(present_positions);
    absent = std::move(absent_positions);
    record.layout = layout;
}

/// The records from the one next to the present state to the farthest.
void compact_marked(std::deque<UndoRecord>& records, Half present_half, const EntityStore& entities,
                    std::size_t layout) {
    if (records.empty()) return;
    LiveSlots live(entities);
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
        name_positions(*record, present_half, live, layout);
    }
}

void append(std::deque<UndoRecord>& to, std::deque<UndoRecord>&& records) {
    to.insert(to.end(), std::make_move_iterator(records.begin()),
              std::make_move_iterator(records.end()));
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

Document open_layout(const Document& drawing, std::size_t layout) {
    Document sheet = with_tables_of(drawing);
    sheet.layouts = drawing.layouts;
    sheet.next_id = drawing.next_id;
    std::vector<Entity> entities = std::exchange(sheet.layouts[layout].entities, {});
    for (const Entity& entity : entities) {
        sheet.next_id = std::max(sheet.next_id, Document::after(entity.id));
    }
    for (Entity& entity : entities) sheet.push_entity(std::move(entity));
    return sheet;
}

void restore_from(Document& drawing, const Document& sheet, std::size_t layout) {
    drawing.layouts = sheet.layouts;
    if (layout < drawing.layouts.size()) drawing.layouts[layout].entities = live_entities(sheet);
    drawing.layers = sheet.layers;
    drawing.blocks = sheet.blocks;
    drawing.settings = sheet.settings;
    drawing.current_layer = sheet.current_layer;
    if (const Json* current = sheet.kept.find("cur")) drawing.kept.set("cur", *current);
    drawing.next_id = std::max(drawing.next_id, sheet.next_id);
}

void take_steps(UndoStack& drawing_steps, UndoStack sheet_steps, const EntityStore& sheet_entities,
                std::size_t layout) {
    if (sheet_steps.undo.empty() && sheet_steps.redo.empty()) return;
    // What had been undone before the sheet was edited would now put old tables back.
    drawing_steps.redo.clear();
    compact_marked(sheet_steps.undo, Half::After, sheet_entities, layout);
    compact_marked(sheet_steps.redo, Half::Before, sheet_entities, layout);
    append(drawing_steps.undo, std::move(sheet_steps.undo));
    append(drawing_steps.redo, std::move(sheet_steps.redo));
}

// --- blocks ------------------------------------------------------------------

std::optional<Document> open_block(const Document& drawing, std::string_view name) {
    const Block* block = drawing.blocks.find(name);
    if (!block) return std::nullopt;
    Document editor = with_tables_of(drawing);
    editor.name = "Block Editor: " + std::string(name);
    editor.next_id = drawing.next_id;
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
    for (const BlockMap::Entry& entry : editor.blocks) {
        const Shared<Block>* present = drawing.blocks.shared(entry.name);
        if (!present || !present->same(entry.block)) edited.blocks.put(entry.name, entry.block);
    }

    Block block;
    if (const Block* previous = drawing.blocks.find(name)) {
        block.base = previous->base;
        block.kept = previous->kept;
    }
    block.entities = live_entities(editor);
    blocks::lay_in_order(block.entities);
    blocks::Shows leads_back(edited.blocks, name);
    edited.left_out =
        std::erase_if(block.entities, [&](const Entity& entity) { return leads_back(entity); });
    edited.blocks.put(name, Shared<Block>(std::move(block)));
    return edited;
}

void take_back(EditContext& edit, const EditedBlocks& edited, Definitions definitions) {
    // The editor has no viewports, which know the layers by their names.
    const std::size_t present = edit.document().layers.size();
    for (std::size_t i = 0; i < std::min(present, edited.layers.layers.size()); ++i) {
        const std::string& name = edited.layers.layers[i].name;
        if (edit.document().layers[i].name != name) layer_names::rename(edit, i, name);
    }
    edit.layers_mut() = edited.layers.layers;
    edit.set_current_layer(edited.layers.current);
    edit.set_settings(edited.settings);
    const Document::CurrentProps& props = edited.current_props;
    if (edit.document().current_props() != props) {
        edit.remember_current_props({props.color, props.lt, props.lw});
    }
    if (definitions == Definitions::Save) edit.set_blocks(edited.blocks);
}

Document snapshot_document(const Document& drawing, const Document& editor, std::string_view name) {
    Document snapshot = drawing;
    UndoRecord step;
    EditContext edit(snapshot, step);
    take_back(edit, edited_blocks(drawing, editor, name), Definitions::Save);
    return snapshot;
}

}  // namespace quv::working_drawing
