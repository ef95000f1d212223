#include "app/drawings/block_editor.h"

#include <algorithm>

#include "app/app.h"
#include "app/dialogs/notice.h"
#include "app/pointer/pointer.h"
#include "base/tasks.h"
#include "base/text.h"
#include "commands/blocks/raise_covers.h"
#include "display/tess/block_table.h"
#include "model/working_drawing.h"

namespace quv::block_editor {
namespace {

/// Shows another space of the drawing, in the same area of the window.
void show(App& app, Drawing::Shown shown) {
    const View before = app.space().view;
    app.drawing().shown = shown;
    app.space().view.take_canvas_of(before);
    // Only the position of the pointer is kept. Everything else in the cursor refers to objects of
    // the previous space.
    *app.cursor = {.pointer = app.cursor->pointer};
}

/// Whether the user has changed layers, settings or blocks in the block editor. Only changes that
/// UNDO can take back count. So the choice of the current layer doesn't count, nor does the radius
/// that FILLET offers as its default next time. If the list of undo steps is full, older steps were
/// deleted, and the function assumes that they contained such a change.
bool has_changed_tables(const Document& drawing, const OpenBlock& editor) {
    const std::deque<UndoRecord>& steps = editor.steps.undo;
    return drawing.layers != editor.doc.layers || !drawing.blocks.same(editor.doc.blocks) ||
           steps.size() >= UndoStack::limit || std::ranges::any_of(steps, &UndoRecord::has_tables);
}

void tell(App& app, std::string_view name, std::size_t left_out, bool saved) {
    if (!saved) return app.say("Changes to the block discarded.");
    if (left_out > 0) {
        app.say(Failure{message("Left out {} reference{} that would make \"{}\" contain itself.",
                                left_out, plural(left_out), name)});
    }
    app.say(message("Block \"{}\" saved. Every copy of it is updated.", name));
}

}  // namespace

void open(App& app, std::string_view name) {
    Drawing& on = app.drawing();
    if (on.block) return app.say(Failure{"The block editor is already open. Use BCLOSE to save."});
    std::optional<Document> definition = working_drawing::open_block(on.model.doc, name);
    if (!definition) return;

    const bool saved = !on.has_unsaved_changes();
    OpenBlock& editor = on.block.emplace();
    editor.name = name;
    editor.from_sheet = on.shown == Drawing::Shown::Sheet;
    editor.drawing_saved = saved;
    editor.doc = std::move(*definition);
    on.model.doc.next_id = std::max(on.model.doc.next_id, editor.doc.next_id);
    const double size = app.space().view.canvas.width();
    tess::learn_blocks(editor.scene.cache(), on.model.scene.cache());
    editor.scene.rebuild(editor.doc, {.view_size = size}, app.toggles);
    show(app, Drawing::Shown::Block);
    editor.view.zoom_box(editor.scene.extents());
    app.say(
        message("Editing block \"{}\". Draw or change objects, then use BCLOSE (or Close Block "
                "Editor) to save.",
                name));
}

bool close(App& app, CloseBlockEditor how) {
    Drawing& on = app.drawing();
    if (is_not_open(app) || !app.finish()) return false;
    const OpenBlock& block = *on.block;
    show(app, block.from_sheet ? Drawing::Shown::Sheet : Drawing::Shown::Model);

    using working_drawing::Definitions;
    std::size_t left_out = 0;
    const std::uint64_t changes = on.changes;
    if (!has_changed_tables(on.model.doc, block))
        app.update_after_change(on.model, working_drawing::take_tables(on.model.doc, block.doc));
    const bool made = app.edit_drawing("Block Editor", [&](EditContext& edit) {
        const BlockMap before = edit.document().blocks;
        const auto edited = working_drawing::edited_blocks(edit.document(), block.doc, block.name);
        left_out = edited.left_out;
        working_drawing::take_back(edit, edited,
                                   how.save ? Definitions::Save : Definitions::Discard);
        commands::raise_new_covers(edit, before);
    });
    if (!made) {
        show(app, Drawing::Shown::Block);
        return false;
    }
    std::optional<OpenBlock> editor = std::exchange(on.block, std::nullopt);
    // The drawing was saved before the editor was opened, and closing it has changed nothing. So
    // the drawing counts as saved again.
    if (editor->drawing_saved && on.changes == changes) on.saved_changes = changes;
    app.space().selection.clear();
    tell(app, editor->name, left_out, how.save);
    tasks::discard(std::move(editor));
    return true;
}

void discard(App& app) {
    if (is_not_open(app)) return;
    app.finish();
    const auto close_anyway = [](App& app) { close(app, {.save = false}); };
    const OpenBlock& block = *app.drawing().block;
    if (block.steps.undo.empty()) return close_anyway(app);
    app.dialogs.open(
        Notice{.title = "Discard changes",
               .text = message("The changes to block \"{}\" are not saved. Discard them for good?",
                               block.name),
               .then = close_anyway,
               .loses_work = true});
}

bool is_not_open(App& app) {
    if (!app.drawing().block) app.say(Failure{"The block editor is not open."});
    return !app.drawing().block;
}

bool has_to_close_first(App& app) {
    if (app.drawing().block) app.say(Failure{"Close the block editor first (BCLOSE)."});
    return app.drawing().block.has_value();
}

}  // namespace quv::block_editor
