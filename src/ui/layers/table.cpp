/*
 * Draws the layers as rows of cells and applies what the user does in them. `layer_table` fetches
 * the rows, the selection and the active viewport first, then fills the cells row by row, each
 * from a copy of its layer. Toggles and most values are written to all layers that the row stands
 * for, so one click can change a whole selection. Deleting is merely noted while the rows are
 * drawn and is done after the table is finished, because it would make the row numbers invalid.
 */
#include "ui/toolkit/table.h"

#include <algorithm>

#include "app/interface/interface_options.h"
#include "app/layers/layer_edits.h"
#include "app/layers/layer_manager.h"
#include "base/text.h"
#include "ui/layers/layers.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"

// The table of the layer manager: a row for each layer.
namespace quv::ui {
namespace {

// The order must match the order in which `layer_table` shows the cells: status, name, four
// toggles, the three fields of `layer_looks`, then those of `texts_and_numbers`. A new column
// needs a cell at the same place.
constexpr TableColumn columns[]{
    {.title = "Status", .width = 50, .fixed = true},
    {.title = "Name", .width = 150, .sorts = true},
    {.title = "On", .width = 38, .fixed = true},
    {.title = "Freeze", .width = 58, .fixed = true},
    {.title = "Lock", .width = 58, .fixed = true},
    {.title = "Plot", .width = 50, .fixed = true},
    {.title = "Color", .width = 120},
    {.title = "Linetype", .width = 116},
    {.title = "Lineweight", .width = 112},
    {.title = "Transparency", .width = 96},
    {.title = "New VP Freeze", .width = 100, .fixed = true},
    {.title = "Description", .least = 100},
};
// This is the position of "Name" in `columns`, the one column there that sorts. It must be adapted
// if a column is put before it.
constexpr std::size_t name_column = 1;
constexpr TableColumn viewport_column{.title = "VP Freeze", .width = 86, .fixed = true};

/// Returns the columns of the table. The column "VP Freeze" is only there if a viewport is active.
std::vector<TableColumn> columns_with(const Viewport* viewport) {
    std::vector<TableColumn> all(std::begin(columns), std::end(columns));
    // The insertion before the last element puts the column between "New VP Freeze" and
    // "Description", which is where `texts_and_numbers` shows its cell.
    if (viewport) all.insert(all.end() - 1, viewport_column);
    return all;
}

void status_cell(bool is_current, bool is_marked) {
    if (!is_current) return icon(is_marked ? "lay_used" : "lay_unused");
    // The empty picture takes up the space of an icon and lends its pen for the tick. The points
    // are offsets from its centre: a centre of 10, 10 gives 4, 10, then 8, 14, then 16, 5.
    const Picture picture("", {theme::cell_height, theme::cell_height}, {.enabled = false});
    const ScreenPoint middle = picture.place().center();
    const ScreenPoint tick[]{
        {middle.x - 6, middle.y}, {middle.x - 2, middle.y + 4}, {middle.x + 6, middle.y - 5}};
    picture.pen.path(tick, theme::rgb(76, 194, 92), 2.2f);
}

// Returns whether the user has clicked the toggle, not whether it is set. The caller has to apply
// the change.
bool is_turned(std::string_view title, bool is_set, const layers::Toggle::Look& look,
               bool can_turn = true) {
    return icon_toggle(look.icon, title, is_set,
                       {.width = 20,
                        .fills = true,
                        .enabled = can_turn,
                        .faint = look.faint,
                        .tooltip = can_turn ? look.tooltip : "The current layer cannot be frozen"});
}

/// A row of the table with its layer. `meant` lists the layers that a change in this row affects.
/// If the layer of the row is selected, these are all selected layers. Otherwise it is only this
/// layer.
struct LayerRow {
    std::size_t index;
    Layer layer;  // a copy, since editing a cell changes the drawing
    std::vector<std::size_t> meant;
};

void toggle_cell(App& app, const LayerRow& row, const layers::Toggle& toggle) {
    const bool is_set = toggle.is_set(row.layer);
    // The icon shows the present state, and a click asks for the opposite. All layers in `meant`
    // get that same value instead of each being flipped, so a mixed selection becomes uniform: if
    // this row is on, a click turns all of them off.
    if (is_turned(toggle.title, is_set, is_set ? toggle.set : toggle.clear,
                  layers::can_turn(app.space().doc, row.index, toggle)))
        layers::set_for_all(app, row.meant, toggle, !is_set);
}

void viewport_cell(App& app, const LayerRow& row, bool is_frozen) {
    constexpr layers::Toggle::Look frozen{
        .icon = "vpfrozen", .tooltip = "VP Freeze: frozen in the active viewport. Click to thaw."};
    constexpr layers::Toggle::Look thawed{
        .icon = "vpthaw",
        .tooltip = "VP Freeze: click to freeze this layer in the active viewport only"};
    if (is_turned(viewport_column.title, is_frozen, is_frozen ? frozen : thawed))
        layers::freeze_in_viewport(app, row.meant, !is_frozen);
}

/// Shows the cells from "Transparency" to "Description". `frozen_here` lists the layers that are
/// frozen in the active viewport. It is empty if no viewport is active.
void texts_and_numbers(App& app, const LayerRow& row, const std::optional<LayerSet>& frozen_here) {
    // A layer without a stored transparency counts as 0.
    double transparency = row.layer.kept.number("transparency").value_or(0);
    if (number("Transparency", transparency,
               {.least = 0,
                .most = 90,
                .drag = 0.5,
                .decimals = 0,
                .for_several = row.meant.size() > 1,
                .tooltip = "0 to 90 percent"})) {
        layers::change(
            app, row.meant,
            [&](Layer& changed) { changed.kept.set_number("transparency", transparency); },
            run_of_changes());
    }
    toggle_cell(app, row, layers::toggles[layers::NewVpFreeze]);
    // `frozen_here` has a value exactly when a viewport is active, the same condition that adds
    // the column, so cells and titles stay in step.
    if (frozen_here)
        viewport_cell(app, row, frozen_here->contains(static_cast<std::uint32_t>(row.index)));
    std::string description(row.layer.kept.text("description").value_or(""));
    if (field("Description", description)) {
        // Unlike the other cells, a description goes to this row's layer alone, even if several
        // layers are selected.
        layers::change(app, {row.index},
                       [&](Layer& changed) { changed.kept.set_text("description", description); });
    }
}

/// Shows the menu with actions for the selected layers. Returns whether the user has chosen to
/// delete them.
bool layer_menu(App& app, const std::vector<std::size_t>& listed) {
    LayerManager& manager = *app.layers;
    const std::vector<std::size_t> chosen = layer_manager::chosen_rows(app);
    const std::size_t count = chosen.size();
    // With three layers, "Freeze" becomes "Freeze 3 Layers". With one or none, the action stands
    // alone.
    const auto counted = [&](std::string_view action) {
        return count > 1 ? message("{} {} Layers", action, count) : std::string(action);
    };
    const bool is_one = count == 1;
    // The test of `is_one` comes first, since `front()` must not be called on an empty list. Layer
    // "0" keeps its name, so it can't be picked for renaming.
    const bool has_name = is_one && app.space().doc.layers[chosen.front()].name != "0";
    if (menu_row("Set Current", {.enabled = is_one, .tooltip = is_one ? "" : "Pick one layer"}))
        layer_manager::make_current(app, chosen.front());
    // This only records which layer is to be renamed. The name cell in `layer_table` receives
    // `manager.renamed` and does the editing.
    if (menu_row("Rename Layer",
                 {.enabled = has_name, .tooltip = has_name ? "" : "Pick one layer other than 0"}))
        manager.renamed = chosen.front();
    const bool deletes = menu_row(is_one ? "Delete Layer" : counted("Delete"));
    separator();
    if (menu_row(counted("Turn Off")))
        layers::set_for_all(app, chosen, layers::toggles[layers::On], false);
    if (menu_row(counted("Freeze")))
        layers::set_for_all(app, chosen, layers::toggles[layers::Freeze], true);
    if (menu_row(counted("Lock")))
        layers::set_for_all(app, chosen, layers::toggles[layers::Lock], true);
    // `listed` has the rows of the table, so layers that it doesn't show are not selected.
    if (menu_row("Select All Layers")) manager.chosen = listed;
    return deletes;
}

}  // namespace

void layer_table(App& app) {
    LayerManager& manager = *app.layers;
    const std::vector<std::size_t> listed = layer_manager::rows(app);
    const std::vector<bool> used = layers::in_use(app);
    const bool marks_used = app.interface->is_on(interface_option::layers_in_use);
    TableSorting sorting{name_column, manager.descending};
    bool deletes = false;
    const Viewport* viewport = layers::active_viewport(app.drawing());
    std::optional<LayerSet> frozen_here;
    // This copy stays the same for the whole pass, although the table can change `manager.chosen`
    // through its pointer. All rows thus agree on which layers are selected.
    const std::vector<std::size_t> chosen = layer_manager::chosen_rows(app);
    // The viewport stores its frozen layers by name, whereas the cells look them up by index, so
    // they are converted once before the rows.
    if (viewport) frozen_here = layers_named(app.space().doc.layers, viewport->frozen_layers);
    {
        DataTable table("layers", columns_with(viewport), listed,
                        {.sorting = &sorting,
                         .chosen = &manager.chosen,
                         .range_anchor = &manager.last_chosen,
                         .in_sight = manager.renamed});
        while (const auto index = table.next()) {
            // In another drawing, the same row stands for another layer. With a scope for each
            // drawing, a half-typed value is not carried over to that layer.
            const Scope drawing(app.space().serial);
            const Document& doc = app.space().doc;
            const bool is_chosen = std::ranges::count(chosen, *index) > 0;
            // With layers 2 and 5 selected, a change in row 5 affects both, while a change in row
            // 3 affects 3 alone.
            const LayerRow row{*index, doc.layers[*index],
                               is_chosen ? chosen : std::vector{*index}};
            // If marking is switched off in the options, every layer but the current one gets the
            // icon for used layers.
            status_cell(*index == doc.current_layer, !marks_used || used[*index]);
            std::string name = row.layer.name;
            if (table.name("Layer name", name, manager.renamed, name != "0"))
                layer_manager::rename(app, *index, name);
            for (const auto kind : {layers::On, layers::Freeze, layers::Lock, layers::Plot})
                toggle_cell(app, row, layers::toggles[kind]);
            layer_looks(app, *index, row.meant);
            texts_and_numbers(app, row, frozen_here);
            if (table.pressed_twice()) layer_manager::make_current(app, *index);
            // The result is accumulated, so that a later row can't undo a wish to delete from an
            // earlier one.
            if (const Menu menu = table.row_menu(); menu) deletes |= layer_menu(app, listed);
        }
    }
    // The table works on the local `sorting` through a pointer, so its direction is saved after
    // the block has ended the table. The column isn't saved, as each pass starts with the name
    // column.
    manager.descending = sorting.descending;
    if (deletes) layer_manager::delete_chosen(app);
}

}  // namespace quv::ui
