/*
 * Lays out the tabs for model space and the layouts, a context menu for each layout's tab, and a
 * menu that lists them all. The tab strip has two possible places, and one interface option
 * decides between them: layout_tabs_above draws it in a panel of its own, and otherwise the bottom
 * bar draws it inline. While widgets are laid out, the list of layouts is only read. Choices in
 * tabs and menus go to frame.after_layout as actions that take the App, so they don't alter the
 * list under a running loop.
 */
#include "app/sheets/layout_tabs.h"

#include <algorithm>

#include "app/interface/interface_options.h"
#include "app/plotting/publish.h"
#include "app/sheets/insert_layouts.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/sheets.h"
#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/tabs.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The tabs of model space and of the layouts, the menu of a tab, and the menu of all layouts.
namespace quv::ui {
namespace {

constexpr float height = 26;

// `place` is an index into `layouts` and must be below its size, as the element is read before the
// menu is known to be open.
void layout_tab_menu(Frame& frame, const std::vector<Layout>& layouts, std::size_t place) {
    // The actions below capture this number by value, not the index or a reference, so they still
    // name the same layout if the list has changed by the time they run.
    const LayoutNumber layout = layouts[place].number;
    const Menu menu = context_menu("layout" + std::to_string(layout));
    if (!menu) return;
    const auto row = [&](std::string_view label, Frame::Act act, const MenuRowLook& look = {}) {
        if (menu_row(label, look)) frame.after_layout(std::move(act));
    };
    row("Page Setup...", [=](App& app) { page_setup::open_for(app, layout); });
    row("Plot...", [=](App& app) { layout_tabs::plot(app, layout); });
    row("Publish This Layout...", [=](App& app) { publish::open_dialog(app, {layout}); });
    separator();
    row("Rename...", [=, name = layouts[place].name](App& app) {
        app.dialogs.open(RenameLayout{layout, name});
    });
    row("Copy", [=](App& app) { layout_tabs::copy(app, layout); });
    row("Move Left", [=](App& app) { layout_tabs::move(app, layout, layout::Side::Left); },
        {.enabled = place > 0});
    // One is added to `place` instead of subtracted from the size, which is unsigned. With 3
    // layouts, place 1 gives 2 < 3 and can move right, while place 2 gives 3 < 3 and cannot.
    row("Move Right", [=](App& app) { layout_tabs::move(app, layout, layout::Side::Right); },
        {.enabled = place + 1 < layouts.size()});
    // True when this is the sole remaining layout, not when its tab is the rightmost one.
    const bool is_last = layouts.size() == 1;
    row("Delete", [=](App& app) { layout_tabs::remove(app, layout); },
        {.enabled = !is_last, .tooltip = is_last ? "A drawing keeps at least one layout" : ""});
}

void place_tabs(App& app, bool above) {
    app.interface->turn(interface_option::layout_tabs_above, above);
}

void menu_of_all(Frame& frame) {
    const App& app = frame.app;
    const std::vector<Layout>& layouts = app.drawing().model.doc.layouts;
    const bool any = !layouts.empty();
    const auto row = [&](std::string_view label, const MenuRowLook& look, Frame::Act act) {
        if (menu_row(label, look)) frame.after_layout(std::move(act));
    };
    row("New Layout", {.icon = "layout"}, [](App& app) { app.start("LAYOUT_NEW"); });
    row("From Template...", {.icon = "open", .tooltip = "Copy layouts from another drawing"},
        insert_layouts::choose_template);
    separator();
    row("Page Setup Manager...", {.icon = "pagesetup"}, [](App& app) { app.start("PAGESETUP"); });
    row("Select All Layouts",
        {.enabled = any,
         .icon = "selall",
         .tooltip = "Pick every layout tab (Ctrl+click picks one at a time)"},
        layout_tabs::pick_all);
    // The publish action below captures a copy of this list, so the dialog gets the same layouts
    // that the label counts. With nothing picked, the row stays enabled and passes an empty list.
    const std::vector<LayoutNumber> picked = layout_tabs::picked(app);
    row(picked.empty() ? "Publish Layout..."
                       : message("Publish Selected Layouts ({})...", picked.size()),
        {.enabled = any,
         .icon = "plot",
         .tooltip = "Save the picked layouts as one PDF, a page each"},
        [=](App& app) { publish::open_dialog(app, picked); });
    separator();
    // Both dock rows show the two values of one option, so exactly one of them is checked.
    const bool above = tabs_stand_above(app);
    row("Dock above Status Bar", {.checked = above, .icon = "layout"},
        [](App& app) { place_tabs(app, true); });
    row("Dock Inline with Status Bar", {.checked = !above, .icon = "layout"},
        [](App& app) { place_tabs(app, false); });
    separator();
    // Null means that model space is shown, which checks the "Model" row. The loop below compares
    // addresses, so this must point into the same vector as `layouts`.
    const Layout* current = app.drawing().current_layout();
    row("Model", {.checked = !current}, [](App& app) { sheets::activate_layout(app, {}); });
    for (const Layout& layout : layouts) {
        row(layout.name, {.checked = &layout == current},
            [number = layout.number](App& app) { sheets::activate_layout(app, number); });
    }
}

}  // namespace

bool tabs_stand_above(const App& app) {
    return app.interface->is_on(interface_option::layout_tabs_above);
}

void layouts_menu(Frame& frame) {
    const bool opens = icon_button("sb_menu", "Layouts", {.height = height - 2});
    if (const Menu menu("layouts", opens); menu) menu_of_all(frame);
}

void layout_tab_strip(Frame& frame) {
    const App& app = frame.app;
    const std::vector<Layout>& layouts = app.drawing().model.doc.layouts;
    const Layout* current = app.drawing().current_layout();
    const std::vector<LayoutNumber> picked = layout_tabs::picked(app);
    {
        // The enclosing block ends the strip's lifetime before the "+" button is laid out.
        const TabStrip strip("layouts", height, TabStrip::AsTabsNeed);
        if (tab("Model", {.current = !current, .slanted = true}).chosen)
            frame.after_layout([](App& app) { sheets::activate_layout(app, {}); });
        for (std::size_t i = 0; i < layouts.size(); ++i) {
            const LayoutNumber layout = layouts[i].number;
            // The scope is the layout's number, which doesn't depend on the tab's place or name.
            const Scope scope(layout);
            const bool marked = std::ranges::find(picked, layout) != picked.end();
            const bool is_current = &layouts[i] == current;
            if (tab(layouts[i].name, {.current = is_current, .marked = marked, .slanted = true})
                    .chosen) {
                // Ctrl is read now, while the click is handled, and not inside the action, when
                // the key may already be up.
                const auto act = held_keys().ctrl ? layout_tabs::pick : layout_tabs::show;
                frame.after_layout([=](App& app) { act(app, layout); });
            }
            layout_tab_menu(frame, layouts, i);
        }
    }
    // The button is no part of the scrolling tab strip, so it is in view even if there are many
    // tabs.
    if (button("New layout", {.style = ButtonLook::Flat,
                              .height = height,
                              .color = theme::muted,
                              .shown = "+",
                              .tooltip = "New layout"}))
        frame.start("LAYOUT_NEW");
}

void layout_tabs_above(Frame& frame) {
    if (!tabs_stand_above(frame.app)) return;
    // The height of 28 is the strip's 26 plus a margin of 1 above and 1 below.
    const Panel panel("layout-tabs", frame.take_bottom(28), {theme::strip, {6, 1}});
    const Row row({.gap = 2});
    layout_tab_strip(frame);
}

}  // namespace quv::ui
