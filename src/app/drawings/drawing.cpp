/*
 * Keeps track of which space of a drawing is edited and whether the drawing differs from its file,
 * and builds the document to be saved. The sheet refers to its layout by number, which is looked
 * up in the model's document at each use, so a deleted layout yields null or nothing.
 */
#include "app/drawings/drawing.h"

#include <atomic>

#include "app/sheets/viewport_editing.h"
#include "base/json.h"
#include "base/text.h"
#include "commands/blocks/raise_covers.h"
#include "formats/outside.h"
#include "model/layouts/title_block.h"
#include "model/working_drawing.h"

namespace quv {

Drawing::Drawing(Document document) {
    // The tile cameras are read from the settings before the document is moved away.
    model.tiles = TileCameras::take_from(document.settings);
    model.doc = std::move(document);
}

std::uint64_t Drawing::next_serial() {
    static std::atomic<std::uint64_t> next = 1;
    return next.fetch_add(1);
}

void Drawing::note_change() {
    static std::atomic<std::uint64_t> last = 0;
    // The counter never goes back, even if `changes` does. After 5, an edit gives 6; if it is
    // cancelled, 5 returns, and the next edit gives 7.
    changes = ++last;
}

Space& Drawing::space() {
    if (shown == Shown::Block) return *block;
    return on_paper() ? *sheet : model;
}

const Layout* Drawing::current_layout() const {
    if (!sheet) return nullptr;
    const auto place = layout::find(model.doc.layouts, sheet->layout);
    return place ? &model.doc.layouts[*place] : nullptr;
}

std::optional<std::size_t> Drawing::shown_layout() const {
    if (!on_paper()) return {};
    return layout::find(model.doc.layouts, sheet->layout);
}

const Viewport* Drawing::edited_viewport() const {
    const Layout* layout = current_layout();
    // The stored index can lie past the end if the layout has lost viewports.
    if (!layout || !sheet->inside || sheet->inside->viewport >= layout->viewports.size()) return {};
    return &layout->viewports[sheet->inside->viewport];
}

std::optional<LayoutNumber> Drawing::edited_sheet() const {
    if (!on_paper()) return {};
    return sheet->layout;
}

bool Drawing::is_opened_backup() const {
    return !path && outside::original_of_backup(imported_from);
}

std::string Drawing::title() const {
    return is_opened_backup() ? clean_utf8(imported_from.filename().string()) : name();
}

bool Drawing::has_unsaved_changes() const {
    return changes != saved_changes || block || sheets::changed_view(*this);
}

Document Drawing::snapshot() const {
    Document whole = model.doc;
    whole.hidden_layers.clear();
    whole.viewport_anno_scale.reset();
    whole.kept.set_text("space", "model");
    if (const Layout* layout = current_layout()) {
        // `layout` points into the model's list, so the index is computed there and then used in
        // the copy.
        const std::size_t place = layout - model.doc.layouts.data();
        whole.kept.set("space", Json(place));
        if (const auto view = sheets::changed_view(*this)) {
            layout::set_view(whole.layouts[place].viewports[sheet->inside->viewport], *view);
        }
    }
    if (block) {
        // Keeps the blocks as they were before the merge, for `raise_new_covers` to compare with.
        // The undo record is thrown away with the scope.
        const BlockMap before = whole.blocks;
        whole = working_drawing::snapshot_document(whole, block->doc, block->name);
        UndoRecord step;
        EditContext edit(whole, step);
        commands::raise_new_covers(edit, before);
    }
    // Comes after the merge, so the cells are computed from the document with the open block's
    // changes.
    layout::update_cells(whole.layouts, whole);
    model.tiles.write_to(whole.settings);
    return whole;
}

}  // namespace quv
