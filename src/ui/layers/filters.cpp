#include <numeric>

#include "app/layers/layer_manager.h"
#include "ui/layers/layers.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/table.h"
#include "ui/toolkit/widgets.h"

// The list of layer filters at the left of the layer manager.
namespace quv::ui {
namespace {

void filter_menu(App& app, std::size_t saved, bool is_group) {
    if (is_group) {
        if (menu_row("Add Selected Layers")) layer_manager::add_chosen(app, saved);
        if (menu_row("Remove Selected Layers")) layer_manager::remove_chosen(app, saved);
    } else if (menu_row("Properties...")) {
        layer_manager::edit_filter(app, saved);
    }
    if (menu_row("Rename")) app.layers->renamed_filter = saved + layer_manager::built_in;
    if (menu_row("Delete")) layer_manager::delete_filter(app, saved);
}

void filter_list(App& app) {
    LayerManager& manager = *app.layers;
    // A copy, because the context menu of a row may change the list of filters.
    const std::vector<LayerFilter> saved = layer_manager::filters(app);
    std::vector<std::size_t> listed(layer_manager::built_in + saved.size());
    std::iota(listed.begin(), listed.end(), std::size_t{0});
    // The context menu of a row may choose another filter. The number of the present filter is
    // stored, to notice such a choice.
    const std::size_t before = manager.filter;
    std::vector<std::size_t> chosen{before};
    constexpr TableColumn columns[]{{.width = 24, .fixed = true}, {.title = "Filter"}};
    {
        // A right click on a filter opens its context menu, but doesn't choose the filter. Some
        // actions in the menu use the selected layers, so the table must go on listing these.
        DataTable table("filters", columns, listed,
                        {.titles = false, .chosen = &chosen, .menu_chooses = false});
        while (const auto row = table.next()) {
            std::string name = layer_manager::filter_name(app, *row);
            const bool is_saved = *row >= layer_manager::built_in;
            const std::size_t place = *row - layer_manager::built_in;
            const bool is_group = is_saved && saved[place].group;
            icon(*row == 0 ? "lay_used" : is_group ? "filter_group" : "filter_prop");
            if (table.name("Filter name", name, manager.renamed_filter, false))
                layer_manager::rename_filter(app, place, name);
            if (!is_saved) continue;
            if (table.pressed_twice() && !is_group) layer_manager::edit_filter(app, place);
            if (const Menu menu = table.row_menu(); menu) filter_menu(app, place, is_group);
        }
    }
    if (chosen.empty() || chosen.back() == before) return;
    manager.filter = chosen.back();
    manager.notice.clear();
}

}  // namespace

void layer_filters(App& app) {
    LayerManager& manager = *app.layers;
    {
        const Row row({.gap = 2});
        text("Filters");
        spring();
        if (icon_button("filter_prop", "New Property Filter",
                        {.tooltip = "New Property Filter: show layers by name, state or color"}))
            layer_manager::new_property_filter(app);
        if (icon_button("filter_group", "New Group Filter",
                        {.tooltip = "New Group Filter: a hand-picked list (starts with the "
                                    "selected layers)"}))
            layer_manager::new_group_filter(app);
        if (icon_button("", "Hide filters", {.shown = "«"})) manager.filters_hidden = true;
    }
    filter_list(app);
    toggle("Invert filter", manager.inverted, {.tooltip = "Show the layers the filter leaves out"});
}

}  // namespace quv::ui
