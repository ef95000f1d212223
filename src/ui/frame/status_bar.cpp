#include "app/drawings/block_editor.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The bar below the canvas: the sheets' tabs and the status of the drawing.
namespace quv::ui {
namespace {

constexpr float height = 24;

void block_editor_buttons(Frame& frame) {
    const App& app = frame.app;
    if (!app.drawing().block) return;
    gap(12);
    text(message("Block Editor: {}", app.drawing().block->name),
         {.size = TextSize::Label, .color = theme::editor_text, .whole = true});
    gap(6);
    const auto close = [&](CloseBlockEditor how) {
        frame.then([how](App& app) { block_editor::close(app, how); });
    };
    if (button("Close Block Editor", {.height = height,
                                      .size = TextSize::Label,
                                      .color = theme::rgb(0, 0, 0),
                                      .fill = theme::editor_fill,
                                      .tooltip = "Save the block and go back to the drawing"})) {
        close({.save = true});
    } else if (button("Discard", {.height = height, .size = TextSize::Label})) {
        close({.save = false});
    }
}

}  // namespace

void bottom_bar(Frame& frame) {
    const ScreenRect place = frame.take_bottom(32);
    const Panel panel("status", place, {theme::strip, {6, 2}});
    const Row row({.gap = 2});
    layouts_menu(frame);
    gap(6);
    const bool has_tabs = !tabs_stand_above(frame.app);
    if (has_tabs) layout_tab_strip(frame);
    block_editor_buttons(frame);
    spring();
    const float for_others = 60 + (has_tabs ? 170 : 0) + (frame.app.drawing().block ? 260 : 0);
    status_items(frame, place.width() - for_others);
}

}  // namespace quv::ui
