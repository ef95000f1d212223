/*
 * Describes the tab as four panels: two draw their own controls with functions defined here, two
 * only list command names for `tools_of`. The buttons for leaving the editor hand their work to
 * `after_layout`, so the block is not closed while the ribbon is still reading it.
 */
#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "base/text.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"

// The ribbon tab that shows while a block is being edited.
namespace quv::ui {
namespace {

void ways_out(Frame& frame) {
    const Row row({.gap = 1});
    if (large_button("save", "Save and close",
                     "Save the block and go back to the drawing (BCLOSE)"))
        frame.after_layout([](App& app) { block_editor::close(app, {.save = true}); });
    if (large_button("erase", "Discard", "Close without saving the changes"))
        frame.after_layout(block_editor::discard);
}

void notice(Frame& frame) {
    // Reads the block without a test, which relies on `context_tab` offering this tab only while
    // `drawing().block` has a value.
    text(message("Block: {}", frame.app.drawing().block->name));
    muted_text("Every copy of the block updates when you save.");
    muted_text("Attributes and dynamic parameters are not in quvCAD yet.");
}

// The returned tab keeps the addresses of these objects, so they must outlive the call of
// `block_editor_tab`.
constexpr PanelControls way_out_controls{124, ways_out}, notice_controls{360, notice};

}  // namespace

RibbonTab block_editor_tab() {
    return {
        .name = "Block Editor",
        .panels = {
            {.title = "Open/Save", .icon = "save", .controls = &way_out_controls},
            {.title = "Geometry",
             .icon = "line",
             .full = tools_of({.large = "LINE PLINE CIRCLE ARC", .lines = "MOVE ERASE EXPLODE"})},
            {.title = "Insert",
             .icon = "insert",
             .full = tools_of({.large = "INSERT", .lines = "MTEXT HATCH"})},
            {.title = "Editing", .icon = "bedit", .controls = &notice_controls},
        }};
}

}  // namespace quv::ui
