/*
 * Lays out the layer manager's window from top to bottom: title, toolbar, filters beside the
 * table, and a line of text. What must last from one pass to the next, such as whether the window
 * is open or the filters are hidden, is kept in `app.layers`, which the parts read and change
 * directly. A closed window returns before any of this work.
 */
#include <algorithm>

#include "app/interface/interface_options.h"
#include "app/layers/layer_manager.h"
#include "base/text.h"
#include "ui/command_line/command_line.h"
#include "ui/frame/frame.h"
#include "ui/layers/layers.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The Layer Properties Manager, a window with all layers. The user can draw while it is open.
namespace quv::ui {
namespace {

void title(App& app) {
    const Document& doc = app.space().doc;
    // The index is limited to the last layer, so a stale number still finds a name: 5 with three
    // layers becomes 2.
    const std::size_t current = std::min<std::size_t>(doc.current_layer, doc.layers.size() - 1);
    const Row row;
    text("Layer Properties Manager", {.color = theme::muted});
    gap(16);
    text(message("Current layer: {}", doc.layers[current].name));
    spring();
    field("Search for layer", app.layers->search,
          {.width = 190,
           .hint = "Search for layer",
           .returns_each_change = true,
           .tooltip = "Type part of a name; * and ? work as wildcards"});
    // This only clears the flag. The rest of the window is still drawn in this pass, and the next
    // call returns early.
    if (icon_button("", "Close", {.cancels = true, .shown = "×"})) app.layers->open = false;
}

void toolbar(App& app) {
    // The list is taken before any button acts, so all buttons of this pass judge the same
    // selection.
    const std::vector<std::size_t> chosen = layer_manager::chosen_rows(app);
    const Row row({.gap = 2});
    if (icon_button("lay_new", "New Layer")) layer_manager::add_layer(app, false);
    if (icon_button("lay_vpf", "New Layer VP Frozen",
                    {.tooltip = "New Layer VP Frozen in All Viewports"}))
        layer_manager::add_layer(app, true);
    if (icon_button("lay_del", "Delete Layer", {.enabled = !chosen.empty()}))
        layer_manager::delete_chosen(app);
    // With exactly one chosen row, `front()` is valid and there is no doubt which layer is meant.
    if (icon_button("laymcur", "Set Current", {.enabled = chosen.size() == 1}))
        layer_manager::make_current(app, chosen.front());
    spring();
    if (icon_button("laystate", "Layer States",
                    {.tooltip = "Layer States Manager: save and restore layer settings"}))
        app.dialogs.open(LayerStatesDialog());
    if (icon_button("sb_gear", "Layer Settings")) app.dialogs.open(LayerSettings());
    if (icon_button("refresh", "Refresh",
                    {.tooltip = "Refresh: count which layers are used again"}))
        layer_manager::refresh(app);
}

}  // namespace

void layer_manager(Frame& frame) {
    App& app = frame.app;
    LayerManager& manager = *app.layers;
    if (!manager.open) return;
    layer_manager::follow(app);
    const ScreenRect& canvas = frame.ui.canvas_place;
    const float room = canvas.height() - room_for_command_line;
    // The window shrinks with the canvas, and then moves up. A room of 500 gives height 340 and
    // top 72, a room of 300 gives 264 and 36, and a room of 100 gives 150 and 0. The least height
    // below is capped by `height`, so that it can't exceed the size the window starts with.
    const float height = std::clamp(room - 36, 150.0f, 340.0f);
    const float top = std::clamp(room - height, 0.0f, 72.0f);
    const FloatingWindow window(
        "layer-properties-manager",
        {.place = {canvas.left + 16, canvas.top + top},
         .size = {std::clamp(0.9f * canvas.width(), 520.0f, 1360.0f), height},
         .least = {480, std::min(height, 230.0f)},
         .movable = !app.interface->locked,
         .stays = true,
         .least_y = canvas.top});
    track_last_click(manager.clicked_last);
    // The exchange clears the request as it is read, so it counts for one pass and isn't repeated
    // in the next.
    make_key_panel(std::exchange(manager.asked_for, false));
    title(app);
    toolbar(app);
    {
        const Row row({.gap = 4});
        if (!manager.filters_hidden) {
            const Column column({.width = 210, .gap = 4});
            layer_filters(app);
        } else if (button("Show filters", {.style = ButtonLook::Flat,
                                           .width = 18,
                                           .shown = "»",
                                           .tooltip = "Show filters"})) {
            manager.filters_hidden = false;
        }
        layer_table(app);
    }
    // A notice takes the place of the count until it is cleared, for instance when another filter
    // is chosen.
    text(manager.notice.empty() ? layer_manager::count_line(app) : manager.notice,
         {.size = TextSize::Label});
}

}  // namespace quv::ui
