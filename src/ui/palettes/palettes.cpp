/*
 * Lays out the palette from one table, `all`: the kind stored in `Palettes` picks a row, and the
 * function in that row draws the contents. `palettes` divides the width between these contents and
 * a narrow strip with the buttons for closing and switching. Both parts change the stored state
 * directly. The row is looked up once at the start, so a newly chosen kind appears the next time
 * `palettes` runs.
 */
#include <algorithm>

#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/layers/layer_manager.h"
#include "model/blocks/blocks.h"
#include "ui/palettes/palettes.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/windows.h"

// The palette at the right of the canvas. It shows properties, the layers, or the blocks.
namespace quv::ui {
namespace {

constexpr float strip_width = 24, narrowest = 342, widest = 520;

void block_list(Frame& frame) {
    App& app = frame.app;
    // A copy, so the loop doesn't depend on the document while a button below starts a command.
    const BlockMap blocks = app.space().doc.blocks;
    muted_text("Choose a block, then place it in the drawing.");
    // Speaks of the drawing, not of the search: if the search finds no block, the list just stays
    // empty.
    if (blocks::listed_names(blocks).empty()) text("No blocks in this drawing.");
    for (const BlockMap::Entry& entry : blocks) {
        if (!blocks::is_listed(entry.name) || !app.palettes->finds(entry.name)) continue;
        if (button(entry.name, {.fills = true, .height = 31, .shown = "◇   " + entry.name})) {
            frame.start("INSERT", {entry.name});
        }
        const Menu menu = context_menu(entry.name);
        if (!menu) continue;
        if (menu_row("Insert")) frame.start("INSERT", {entry.name});
        if (menu_row("Edit Block")) frame.start("BEDIT", {entry.name});
        // The function gets its own copy of the name, because it runs after the layout, when
        // `blocks` no longer exists.
        if (menu_row("Select References", {.tooltip = "Select every insert of this block"}))
            frame.after_layout(
                [name = entry.name](App& app) { palettes::select_references(app, name); });
    }
    if (button("Create a block…")) frame.start("BLOCK");
}

struct Palette {
    Palettes::Kind kind;
    std::string_view name, title;
    void (*draw)(Frame&);
    std::string_view search = {};  // hint in the search field
};
// Each kind that can be stored needs a row here, because `palettes` uses the row it finds without
// testing for the end of the table. Properties has no search hint, since `contents` gives it a
// toolbar in place of the search field.
constexpr Palette all[]{
    {Palettes::Properties, "Properties", "PROPERTIES", properties_palette},
    {Palettes::Layers, "Layer List", "LAYER LIST", layer_list, "Filter layers…"},
    {Palettes::Blocks, "Blocks", "BLOCKS", block_list, "Filter blocks…"},
};

/// Shows the title beside the palette. It reads from bottom to top.
void upright_title(std::string_view title) {
    const Size extent = text_extent(title);
    // The text is turned, so its width sets the height of the picture. Its height is centred
    // across the strip: a height of 14 leaves (24 - 14) / 2 = 5 at the left.
    const Picture place("", {strip_width, extent.width + 12}, {.enabled = false});
    const ScreenRect& at = place.place();
    place.pen.text({at.left + (strip_width - extent.height) / 2, at.bottom - 12}, title,
                   theme::text, TextSize::Body, true);
}

void strip(Frame& frame, const ScreenRect& place, float right, const Palette& shown) {
    Palettes& state = *frame.app.palettes;
    const Panel panel("palette-strip", place, {theme::strip, {0, 0}});
    share_keys_of(panel_window("palettes"));
    // The strip stands at the left of the contents, so its left edge is that of the whole palette.
    // Dragging it changes the width of both together, from 342 to 520.
    if (!frame.app.interface->locked)
        panel.let_drag_left_edge(frame.app.interface->palettes_width, right, narrowest, widest);
    const Column column({.width = strip_width, .gap = 1});
    if (icon_button("", "Close Palette", {.width = strip_width, .shown = "×"})) state.open = false;
    const bool switches = icon_button("", "Switch Palette", {.width = strip_width, .shown = "≡"});
    if (const Menu menu("switch-palette", switches); menu) {
        for (const Palette& row : all) {
            if (!menu_row(row.name, {.checked = row.kind == state.kind})) continue;
            palettes::show(frame.app, row.kind);
        }
        separator();
        if (menu_row("Layer Properties Manager")) layer_manager::open(frame.app);
    }
    spring();
    upright_title(shown.title);
}

void contents(Frame& frame, const ScreenRect& place, const Palette& shown) {
    const Panel panel("palettes", place, {theme::panel, {8, 8}});
    track_last_click(frame.app.palettes->clicked_last);
    // The request is cleared as it is read, so it takes effect in one layout only.
    make_key_panel(std::exchange(frame.app.palettes->asked_for, false));
    if (shown.kind == Palettes::Properties) {
        selection_toolbar(frame);
    } else {
        Palettes& state = *frame.app.palettes;
        // `named` keeps renamed layers in the layer list even if they don't match the search. A
        // change of the search ends this exception.
        if (field("Search", state.search, {.hint = shown.search, .returns_each_change = true}))
            state.named.clear();
    }
    {
        const ScrollArea area(shown.name, {.gap = 3});
        shown.draw(frame);
    }
    // Comes after the scroll area has ended, so the message doesn't scroll away with the rows.
    if (shown.kind == Palettes::Properties) refused_value(frame.app);
}

}  // namespace

void palettes(Frame& frame) {
    const float width = frame.app.interface->palettes_width;
    // The contents take the right part and the strip what is then rightmost. A width of 342 gives
    // 318 to the contents and 24 to the strip.
    const ScreenRect place = frame.take_right(width - strip_width);
    const ScreenRect beside = frame.take_right(strip_width);
    const Palette& shown = *std::ranges::find(all, frame.app.palettes->kind, &Palette::kind);
    contents(frame, place, shown);
    // The strip beside the palette is laid out last, so that Tab reaches it after the palette.
    strip(frame, beside, place.right, shown);
}

}  // namespace quv::ui
