#include <algorithm>

#include "app/drawings/block_editor.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The bar below the canvas: the layout tabs at its left and the status items at its right.
namespace quv::ui {
namespace {

constexpr float height = 24;

/// While a block is edited, lays out its name and the buttons that close the block editor, and
/// returns the width that they take. If no block is edited, returns 0.
float block_editor_buttons(Frame& frame, float bar) {
    const App& app = frame.app;
    if (!app.drawing().block) return 0;
    constexpr float buttons = 230;
    const std::string edited = message("Block Editor: {}", app.drawing().block->name);
    const float widest_name = bar / 2;
    const float words = std::min(text_extent(edited, TextSize::Label).width, widest_name);
    gap(12);
    text(edited,
         {.size = TextSize::Label, .color = theme::editor_text, .whole = words < widest_name});
    gap(6);
    if (button("Close Block Editor", {.height = height,
                                      .size = TextSize::Label,
                                      .color = theme::rgb(0, 0, 0),
                                      .fill = theme::editor_fill,
                                      .tooltip = "Save the block and go back to the drawing"})) {
        frame.after_layout([](App& app) { block_editor::close(app, {.save = true}); });
    } else if (button("Discard", {.height = height, .size = TextSize::Label})) {
        frame.after_layout(block_editor::discard);
    }
    return words + buttons;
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
    const float for_block = block_editor_buttons(frame, place.width());
    spring();
    const float for_others = 60 + (has_tabs ? 170 : 0) + for_block;
    status_items(frame, place.width() - for_others);
}

}  // namespace quv::ui
