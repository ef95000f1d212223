#include "app/sheets/sheets.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/pointer/pointer.h"
#include "app/sheets/viewport_editing.h"
#include "base/tasks.h"
#include "base/text.h"
#include "display/tess/block_table.h"
#include "model/layouts/plot_set.h"
#include "model/layouts/title_block.h"
#include "model/working_drawing.h"

namespace quv::sheets {
namespace {

/// Whether REDO can bring back objects that the user has drawn on a sheet. These objects may mark
/// places of the model, so the viewports must go on showing the same part of the model.
bool has_undone_notes(const UndoStack& steps, LayoutNumber sheet) {
    return std::ranges::any_of(steps.redo, [&](const UndoRecord& step) {
        bool found = false;
        if (step.sheet == sheet) {
            step.after.for_each([&](std::size_t, const Entity* entity) {
                found |= entity && !layout::is_title_block_part(*entity);
            });
        }
        return found;
    });
}

/// Clears the selection and everything that the pointer has found, since these refer to objects of
/// the previous space.
void forget_pointer(App& app) {
    app.drawing().space().selection.clear();
    *app.cursor = {.pointer = app.cursor->pointer};
}

void close_sheet(App& app) {
    Drawing& on = app.drawing();
    on.model.view.take_canvas_of(on.space().view);
    on.shown = Drawing::Shown::Model;
    tasks::discard(std::exchange(on.sheet, std::nullopt));
    forget_pointer(app);
}

void open_sheet(App& app, const Layout& layout) {
    Drawing& on = app.drawing();
    OpenSheet& sheet = on.sheet.emplace();
    sheet.layout = layout.number;
    sheet.doc = working_drawing::open_sheet(on.model.doc, layout);
    tess::learn_blocks(sheet.scene.cache(), on.model.scene.cache());
    sheet.scene.rebuild(sheet.doc, {.view_size = on.model.view.canvas.width()}, app.toggles);
    sheet.view.take_canvas_of(on.model.view);
    on.shown = Drawing::Shown::Sheet;
    show_whole_sheet(app);
    forget_pointer(app);
}

/// Returns the bounding box of the paper of the sheet that is shown. Returns an empty box if the
/// user is in model space, or edits the model through a viewport.
BBox paper_of(const Drawing& drawing) {
    const Layout* layout = drawing.current_layout();
    if (!layout || !drawing.on_paper()) return {};
    const auto [width, height] = sheet_size(*layout);
    return BBox::around({0, 0}, {width, height});
}

}  // namespace

void activate_layout(App& app, std::optional<LayoutNumber> wanted) {
    viewport_edit_exit(app);
    Drawing& on = app.drawing();
    if (block_editor::has_to_close_first(app)) return;
    const Layout* current = on.current_layout();
    if (current ? wanted == current->number : !wanted) return;
    const auto place = wanted ? layout::find(on.model.doc.layouts, *wanted) : std::nullopt;
    if (wanted && !place) return;

    app.finish();
    if (on.sheet) close_sheet(app);
    if (!place) return app.say("Model space.");
    fit_views(app, {&*wanted, 1});
    const Layout& layout = on.model.doc.layouts[*place];
    open_sheet(app, layout);
    app.say(
        message("Layout {}. Units here are paper millimeters. MVIEW adds a viewport, VPSCALE sets "
                "its scale.",
                layout.name));
}

bool is_drawn_on(const Drawing& drawing, const Layout& layout) {
    const Document sheet = working_drawing::open_sheet(drawing.model.doc, layout);
    TessCache cache;
    tess::learn_blocks(cache, drawing.model.scene.cache());
    const StyleContext styles = StyleContext::from_document(sheet, &cache);
    return layout::is_drawn_on(
        layout, [&](const Entity& reference) { return tess::extents(reference, styles); });
}

void fit_views(App& app, std::span<const LayoutNumber> sheets) {
    Drawing& on = app.drawing();
    Document& doc = on.model.doc;
    const BBox model_extents = on.model.scene.extents();
    bool fitted = false;
    for (const LayoutNumber sheet : sheets) {
        const auto place = layout::find(doc.layouts, sheet);
        if (!place || has_undone_notes(on.steps, sheet)) continue;
        Layout& layout = doc.layouts[*place];
        fitted |= layout::fit_again(layout, model_extents, is_drawn_on(on, layout));
    }
    if (!fitted) return;
    // Some viewports were fitted to the extents of the model. This doesn't count as a change of the
    // drawing, so the user isn't asked to save it. If he closes the drawing without a save, the
    // viewports are fitted again when their sheets are shown next time.
    const std::uint64_t changes = on.changes;
    app.update_after_change(on.model, {.layouts = true});
    on.changes = changes;
}

void show_whole_sheet(App& app) {
    const BBox paper = paper_of(app.drawing());
    if (paper.valid()) app.space().view.zoom_box(paper);
}

void zoom_extents(App& app) {
    BBox all = paper_of(app.drawing());
    all.add(app.space().scene.extents());
    app.space().view.zoom_box(all);
}

void stay_with_drawing(App& app) {
    Drawing& on = app.drawing();
    if (on.shown != Drawing::Shown::Sheet) return;
    follow_viewport(app);
    if (!on.current_layout()) close_sheet(app);
}

}  // namespace quv::sheets
