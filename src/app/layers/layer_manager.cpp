/*
 * Runs the layer manager's table, choice and filters on the state in `app.layers`, and passes
 * edits on to `layers`. The table is built in stages: `accepted` applies the filter, `wanted_rows`
 * adds the search, and `put_in` merges the result into the rows that are there. `rows` decides
 * whether the old rows stay or are sorted anew, by comparing what determined them with the
 * present. Choice and rows are indices of layers, so `follow` has to run before a frame uses the
 * choice. Saved filters live as one JSON setting in the drawing, and each change of a filter
 * writes the whole list again.
 */
#include "app/layers/layer_manager.h"

#include <algorithm>
#include <iterator>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/interface/interface_options.h"
#include "app/layers/layer_edits.h"
#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "model/layers/layer_names.h"

namespace quv::layer_manager {
namespace {

LayerManager::Known known_now(const App& app) {
    return {app.drawing().serial, app.space().doc.layers.size()};
}

// Also updates `known`, which tells `follow` that this number of layers is expected. Without that,
// adding an eighth layer would look like a foreign change in the next frame: `follow` would drop
// the choice and end the typing of the name.
void choose_only(App& app, std::size_t layer) {
    app.layers->chosen = {layer};
    app.layers->last_chosen = layer;
    app.layers->known = known_now(app);
}

/// Returns a saved filter; null if `filter` is built in or no longer exists.
const LayerFilter* saved_filter(App& app, std::size_t filter) {
    const std::vector<LayerFilter>& saved = filters(app);
    // The saved filters are numbered from `built_in` on, so filter 4 is the saved filter 2. The
    // first comparison has to come first, since the subtraction would wrap round for 0 and 1.
    return filter >= built_in && filter - built_in < saved.size() ? &saved[filter - built_in]
                                                                  : nullptr;
}

std::vector<std::string> chosen_names(const App& app) {
    std::vector<std::string> names;
    for (const std::size_t layer : app.layers->chosen) {
        names.push_back(app.space().doc.layers[layer].name);
    }
    return names;
}

LayerManager::Filtered filtered_now(App& app) {
    const std::size_t filter = app.layers->filter;
    return {.layers = app.space().layers_version,
            .filter = filter,
            .settings = app.space().doc.settings,
            .used = filter == 1 ? std::optional(layers::in_use(app)) : std::nullopt};
}

/// Returns for each layer whether the chosen filter accepts it.
const std::vector<bool>& accepted(App& app) {
    LayerManager::Filtered wanted = filtered_now(app);
    return app.layers->accepted.get(wanted, [&] {
        if (wanted.used) return *wanted.used;
        const std::vector<Layer>& layers = app.space().doc.layers;
        const LayerFilter* saved = saved_filter(app, wanted.filter);
        // Filter 0 and the number of a filter that no longer exists both accept all layers.
        return saved ? saved->accepted(layers) : std::vector<bool>(layers.size(), true);
    });
}

LayerManager::Order order_now(const App& app) {
    const LayerManager& manager = *app.layers;
    return {.drawing = app.drawing().serial,
            .filter = manager.filter,
            .search = manager.search,
            .inverted = manager.inverted,
            .descending = manager.descending};
}

LayerManager::Rows sorted_by_now(App& app) {
    // The number of layers has to be part of this: rows are indices, and after a deletion from 9
    // layers to 8 the index 8 would lie outside the list.
    LayerManager::Rows now{.order = order_now(app), .layers = app.space().doc.layers.size()};
    if (const LayerFilter* saved = saved_filter(app, app.layers->filter)) {
        now.filter = *saved;
        now.filter.name.clear();
        now.filter.layers.clear();
        // Taking a layer out of a group thus sorts the table anew and removes its row. For a
        // property filter this stays empty, so a layer that stops fitting keeps its row.
        if (saved->group) now.group = accepted(app);
    }
    return now;
}

/// Inserts layers into the rows of the table. Each new row comes directly below the layer that
/// precedes it by name: "Doors" below "Columns". The old rows keep their places, even if layers
/// were renamed and the names are no longer sorted.
void put_in(App& app, std::vector<std::size_t> more) {
    std::vector<std::size_t>& rows = app.layers->rows;
    // Marks the old rows. It filters out what is listed already, and later tells old layers from
    // new ones in the merged list.
    std::vector<bool> is_there(app.space().doc.layers.size());
    for (const std::size_t layer : rows) is_there[layer] = true;
    std::erase_if(more, [&](std::size_t layer) { return is_there[layer]; });
    if (more.empty()) return;
    const bool is_first = rows.empty();
    // The old rows are sorted along with the new ones only to find each new layer's predecessor;
    // their order in the table is not touched.
    std::ranges::copy(rows, std::back_inserter(more));
    layer_names::sort(more, app.space().doc.layers, app.layers->descending);
    if (is_first) {
        rows = std::move(more);
        return;
    }
    // Walks through the sorted list and keeps `place` just below the last layer handled. With rows
    // Columns, Walls and the new layer Doors, it finds Columns, inserts Doors below it, then finds
    // Walls. A layer that precedes all others goes to the top. The search starts at the top each
    // time, because old rows may be out of order, and `place` is set anew because an insertion can
    // move the vector's memory.
    auto place = rows.begin();
    for (const std::size_t layer : more) {
        place = is_there[layer] ? std::ranges::find(rows, layer) : rows.insert(place, layer);
        ++place;
    }
}

/// Returns the layers that both the filter and the search accept.
std::vector<std::size_t> wanted_rows(App& app) {
    const LayerManager& manager = *app.layers;
    const std::vector<bool>& fits = accepted(app);
    std::vector<std::size_t> wanted;
    for (std::size_t i = 0; i < fits.size(); ++i) {
        const std::string& name = app.space().doc.layers[i].name;
        // Inverting affects only the filter. The search narrows the list in both cases.
        if (fits[i] != manager.inverted && layer_filters::name_fits(manager.search, name))
            wanted.push_back(i);
    }
    return wanted;
}

// Both have to go: with `completed_for` still set, `rows` would return early and not notice that
// `sorted_by` is empty.
void sort_anew(LayerManager& manager) {
    manager.sorted_by.reset();
    manager.completed_for.reset();
}

}  // namespace

void open(App& app) {
    LayerManager& manager = *app.layers;
    if (!manager.open) {
        const std::size_t filter = manager.filter;
        // Opening starts from a fresh state and keeps only the filter, if it still exists. With
        // one saved filter, 2 is the highest valid number, and 3 falls back to 0.
        manager = {.open = true, .filter = filter < built_in + filters(app).size() ? filter : 0};
        choose_only(app, app.space().doc.current_layer);
    }
    manager.asked_for = true;
}

void follow(App& app) {
    LayerManager& manager = *app.layers;
    if (manager.known == known_now(app)) return;
    // A notice survives a change in the number of layers, but not a switch to another drawing.
    if (manager.known.drawing != app.drawing().serial) manager.notice.clear();
    manager.renamed.reset();
    manager.renamed_filter.reset();
    choose_only(app, app.space().doc.current_layer);
}

const std::vector<std::size_t>& rows(App& app) {
    LayerManager& manager = *app.layers;
    std::pair now{filtered_now(app), order_now(app)};
    if (manager.completed_for == now) return manager.rows;
    // Only a change in the order empties the rows. Otherwise the step below just adds layers that
    // have become acceptable, and removes none.
    if (LayerManager::Rows wanted = sorted_by_now(app); manager.sorted_by != wanted) {
        manager.sorted_by = std::move(wanted);
        manager.rows.clear();
    }
    put_in(app, wanted_rows(app));
    manager.completed_for = std::move(now);
    return manager.rows;
}

std::vector<std::size_t> chosen_rows(App& app) {
    // Rows can serve as indices here because `rows` rebuilds them whenever the number of layers
    // changes. Erasing from a copy keeps the order in which the layers were chosen.
    std::vector<bool> is_listed(app.space().doc.layers.size());
    for (const std::size_t layer : rows(app)) is_listed[layer] = true;
    std::vector<std::size_t> chosen = app.layers->chosen;
    std::erase_if(chosen, [&](std::size_t layer) { return !is_listed[layer]; });
    return chosen;
}

// Counts the rows as listed, including layers that kept their place although the filter now
// rejects them.
std::string count_line(App& app) {
    const std::size_t count = rows(app).size();
    return message("{}: {} layer{} displayed of {} total layers",
                   filter_name(app, app.layers->filter), count, plural(count),
                   app.space().doc.layers.size());
}

void refresh(App& app) {
    app.space().usage = {};
    sort_anew(*app.layers);
    app.layers->notice.clear();
}

void add_layer(App& app, bool frozen_in_viewports) {
    // Only the variant that also changes viewports in the layouts depends on the block editor.
    if (frozen_in_viewports && block_editor::has_to_close_first(app)) return;
    const EditRun run;
    const std::optional<std::size_t> added =
        layers::add(app, {.frozen_in_viewports = frozen_in_viewports, .run = run});
    if (!added) return;
    choose_only(app, *added);
    app.layers->renamed = added;
    app.layers->added = {*added, run};
    // Has to run before `put_in`. The new number of layers makes it rebuild the rows, which would
    // throw out a row put in earlier; afterwards the rows count as complete and the extra one
    // stays.
    rows(app);
    put_in(app, {*added});  // shows the new layer even if the filter rejects it
    if (!frozen_in_viewports) app.layers->notice.clear();
}

void delete_chosen(App& app) {
    layers::erase(app, chosen_rows(app));
    app.layers->renamed.reset();
    // The remaining layers may have new indices, so the old choice can't be kept.
    choose_only(app, app.space().doc.current_layer);
}

void make_current(App& app, std::size_t layer) {
    const Outcome made = layers::make_current(app, layer);
    app.layers->notice = made ? std::string() : made.reason();
}

void rename(App& app, std::size_t layer, std::string_view typed) {
    std::optional<LayerManager::Added>& added = app.layers->added;
    const bool is_new = added && added->layer == layer;
    const Outcome renamed =
        layers::rename(app, layer, typed, is_new ? std::optional(added->run) : std::nullopt);
    // The first name that the user gives a new layer belongs to the same undo step as the layer
    // itself (`added->run`). If this name was refused, `added` is kept, so that the next name
    // belongs to this undo step instead.
    if (renamed) return added.reset();
    const std::string_view name = trim(typed);
    const std::vector<Layer>& present = app.space().doc.layers;
    // For a name that another layer has, the notice says so with the trimmed name: " Walls " is
    // reported as "Walls". A layer of an attached drawing keeps its own reason, whatever was
    // typed.
    const bool is_borne = layers::may_be_renamed(app.space().doc, layer) && !name.empty() &&
                          find_name(present, name, &Layer::name) != present.end();
    app.layers->notice = is_borne ? layer_names::already_there(name) : renamed.reason();
}

// --- filters -------------------------------------------------------------------

const std::vector<LayerFilter>& filters(App& app) {
    const Props& settings = app.space().doc.settings;
    // Read again only when the settings differ from those of the last call. Callers that change
    // filters therefore work on a copy and go through `store`.
    return app.layers->filters.get(settings, [&] { return layer_filters::read(settings); });
}

void store(App& app, const std::vector<LayerFilter>& filters) {
    app.edit_drawing("Layer filter", [&](EditContext& edit) {
        edit.set_setting(layer_filters::key, layer_filters::to_json(filters));
    });
}

std::string filter_name(App& app, std::size_t filter) {
    // Has to be asked first, since `saved_filter` returns null for both built-in filters. A filter
    // that no longer exists is called "All", which matches what `accepted` does with it.
    if (filter == 1) return "All Used Layers";
    const LayerFilter* saved = saved_filter(app, filter);
    return saved ? saved->name : "All";
}

namespace {

std::string next_name(App& app, std::string_view start) {
    return message("{}{}", start, filters(app).size() + 1);
}

void append(App& app, LayerFilter filter) {
    std::vector<LayerFilter> all = filters(app);
    all.push_back(std::move(filter));
    store(app, all);
    // Selects the new filter: as the third saved one it gets number 2 + 3 - 1 = 4.
    app.layers->filter = built_in + all.size() - 1;
}

void change_filter(App& app, std::size_t saved, const std::function<void(LayerFilter&)>& change) {
    std::vector<LayerFilter> all = filters(app);
    if (saved >= all.size()) return;
    change(all[saved]);
    // A change without effect makes no step of UNDO.
    if (all != filters(app)) store(app, all);
}

void list_chosen(App& app, std::size_t group, bool listed) {
    change_filter(app, group, [&](LayerFilter& filter) {
        layer_names::list(filter.layers, app.space().doc.layers, app.layers->chosen, listed);
    });
}

}  // namespace

void new_property_filter(App& app) {
    // Nothing is stored yet. The editor has no `saved` index, so `accept` will append the filter.
    app.dialogs.open(LayerFilterEditor{{.name = next_name(app, "Properties Filter")}});
}

void new_group_filter(App& app) {
    append(app,
           {.name = next_name(app, "Group Filter"), .group = true, .layers = chosen_names(app)});
}

void edit_filter(App& app, std::size_t saved) {
    if (saved < filters(app).size()) {
        app.dialogs.open(LayerFilterEditor{filters(app)[saved], saved});
    }
}

void accept(App& app, LayerFilterEditor edited) {
    if (trim(edited.filter.name).empty()) edited.filter.name = next_name(app, "Properties Filter");
    // The filter may have gone while the dialog was open. The edited one is then appended instead
    // of being lost.
    const bool is_there = edited.saved && *edited.saved < filters(app).size();
    if (!is_there) return append(app, std::move(edited.filter));
    change_filter(app, *edited.saved, [&](LayerFilter& filter) { filter = edited.filter; });
}

void rename_filter(App& app, std::size_t saved, std::string_view name) {
    if (trim(name).empty()) return;
    change_filter(app, saved, [&](LayerFilter& filter) { filter.name = trim(name); });
}

void delete_filter(App& app, std::size_t saved) {
    std::vector<LayerFilter> all = filters(app);
    if (saved >= all.size()) return;
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(saved));
    store(app, all);
    // Later filters move down by one, so the old number could now mean another filter.
    app.layers->filter = 0;
}

void add_chosen(App& app, std::size_t group) { list_chosen(app, group, true); }

void remove_chosen(App& app, std::size_t group) { list_chosen(app, group, false); }

const std::vector<bool>& listed_elsewhere(App& app, bool opens) {
    LayerManager& manager = *app.layers;
    // Empties the cache, so that the list is worked out again. Without `opens`, a changed filter
    // does not alter a list that is already open.
    if (opens) manager.listed_elsewhere = {};
    return manager.listed_elsewhere.get(known_now(app), [&] {
        const Document& doc = app.space().doc;
        if (!app.interface->is_on(interface_option::filtered_layer_list))
            return std::vector<bool>(doc.layers.size(), true);
        // A copy, since adding the current layer must not alter the cached answer of `accepted`.
        std::vector<bool> all = accepted(app);
        if (doc.current_layer < all.size()) all[doc.current_layer] = true;
        return all;
    });
}

}  // namespace quv::layer_manager
