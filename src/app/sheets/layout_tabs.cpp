/*
 * Carries out what users do with layout tabs: picking, showing, editing and plotting. Edits of
 * layouts go through `change`, which prepares the app, runs the edit, brings the shown sheet back
 * in line with the drawing and reports the outcome. Picks are stored as layout numbers that may
 * outlive their layouts, so `picked` filters them when they are read.
 */
#include "app/sheets/layout_tabs.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/plotting/plot.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "model/layouts/layout.h"

namespace quv::layout_tabs {

void pick(App& app, LayoutNumber layout) {
    std::vector<LayoutNumber>& picked = app.drawing().picked_layouts;
    // `std::erase` returns how many entries it removed. Zero means that the layout wasn't picked,
    // so it is added at the end, which keeps the order of picking.
    if (std::erase(picked, layout) == 0) picked.push_back(layout);
}

void pick_all(App& app) {
    Drawing& on = app.drawing();
    on.picked_layouts.clear();
    for (const Layout& layout : on.model.doc.layouts) on.picked_layouts.push_back(layout.number);
}

std::vector<LayoutNumber> picked(const App& app) {
    const Drawing& on = app.drawing();
    std::vector<LayoutNumber> picked = on.picked_layouts;
    std::erase_if(picked,
                  [&](LayoutNumber layout) { return !layout::find(on.model.doc.layouts, layout); });
    return picked;
}

void show(App& app, LayoutNumber layout) {
    app.drawing().picked_layouts.clear();
    sheets::activate_layout(app, layout);
}

void copy(App& app, LayoutNumber layout) {
    change(app, "LAYOUT", [=](EditContext& edit) { return layout::copy(edit, layout); });
}

void rename(App& app, LayoutNumber layout, std::string_view name) {
    change(app, "LAYOUT", [=](EditContext& edit) { return layout::rename(edit, layout, name); });
}

void remove(App& app, LayoutNumber layout) {
    change(app, "LAYOUT", [=](EditContext& edit) { return layout::remove(edit, layout); });
}

void move(App& app, LayoutNumber layout, layout::Side side) {
    change(app, "Move layout", [=](EditContext& edit) -> Result<std::string> {
        layout::move(edit, layout, side);
        // An empty text means success without a message.
        return std::string();
    });
}

void plot(App& app, LayoutNumber layout) {
    sheets::activate_layout(app, layout);
    // `activate_layout` gives up if the block editor has to close first. The dialog then stays
    // closed, as it would not be about the wanted layout.
    if (!app.drawing().block) plot::open_dialog(app, PlotFormat::Pdf);
}

bool change(App& app, std::string label, const Change& make) {
    if (block_editor::has_to_close_first(app)) return false;
    app.finish();  // the command may work on a sheet that is about to be deleted
    sheets::viewport_edit_sync_view(app);
    Result<std::string> told = std::string();
    const bool made =
        app.edit_drawing(std::move(label), [&](EditContext& edit) { told = make(edit); });
    // This must follow the edit, which may have deleted the layout of the open sheet; that sheet
    // is then closed. It runs even if the edit failed.
    sheets::stay_with_drawing(app);
    if (!made) return false;
    if (!told) {
        app.say(told.failure());
    } else if (!told->empty()) {
        app.say(*told);
    }
    // True only if the edit was made and `make` reported no failure.
    return bool(told);
}

}  // namespace quv::layout_tabs
