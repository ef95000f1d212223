#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/cached.h"
#include "base/props.h"
#include "model/edit.h"
#include "model/layers/layer_filters.h"

namespace quv {

class App;

/// The window with all layers of the drawing that is shown.
struct LayerManager {
    bool open = false;
    bool asked_for = false;  // since the last frame: Tab leads there first
    std::string search;
    /// 0: all layers, 1: those in use, then the saved filters. Closing keeps it.
    std::size_t filter = 0;
    bool inverted = false;  // lists what the filter leaves out
    bool filters_hidden = false;
    bool descending = false;
    bool clicked_last = false;  // rather than the drawing, whose objects Delete erases
    /// Layers by their places, the first one chosen first.
    std::vector<std::size_t> chosen;
    std::size_t last_chosen = 0;  // without Shift, which goes on from there
    std::optional<std::size_t> renamed, renamed_filter;
    /// The layer that was added last: the name that it gets then belongs to the same step.
    struct Added {
        std::size_t layer = 0;
        EditRun run;
    };
    std::optional<Added> added;
    std::string notice;

    /// The drawing whose layers are chosen, and how many it had.
    struct Known {
        std::uint64_t drawing = 0;
        std::size_t layers = 0;
        friend bool operator==(const Known&, const Known&) = default;
    } known;

    /// What it depends on which layers the filter accepts, and which rows there are.
    struct Filtered {
        std::uint64_t layers = 0;  // which state of them
        std::size_t filter = 0;
        Props settings;  // with the saved filters
        std::optional<std::vector<bool>> used;
        friend bool operator==(const Filtered&, const Filtered&) = default;
    };
    Cached<Filtered, std::vector<bool>> accepted;

    /// What somebody wants to see, and in which order.
    struct Order {
        std::uint64_t drawing = 0;
        std::size_t filter = 0;
        std::string search;
        bool inverted = false, descending = false;
        friend bool operator==(const Order&, const Order&) = default;
    };
    /// Whoever changes a layer goes on in its row. So the rows stay, whatever the layers are
    /// called by now and the filter says of them, until something here is another one.
    struct Rows {
        Order order;
        std::size_t layers = 0;   // how many there are
        LayerFilter filter;       // without names, which layers may change
        std::vector<bool> group;  // … and its layers, by their places
        friend bool operator==(const Rows&, const Rows&) = default;
    };
    std::optional<Rows> sorted_by;
    std::vector<std::size_t> rows;
    /// For which they are complete: what the filter accepts later is put in.
    std::optional<std::pair<Filtered, Order>> complete_for;

    Cached<Known, std::vector<bool>> offered;  // in lists elsewhere
    Cached<Props, std::vector<LayerFilter>> filters;
};

/// The dialog in which one says what a filter accepts.
struct LayerFilterEditor {
    LayerFilter filter;
    std::optional<std::size_t> saved;  // which one; a new one otherwise
};

struct LayerStatesDialog {
    std::optional<std::size_t> picked;
    std::string name, notice;
};

struct LayerSettings {};

namespace layer_manager {

inline constexpr std::size_t built_in = 2;  // filters before the saved ones

void open(App& app);
/// Before each frame. What was chosen would be other layers in another drawing, or once
/// UNDO has brought some back.
void follow(App& app);

/// The layers that it shows, in their order.
const std::vector<std::size_t>& rows(App& app);
/// Those that are chosen among them: nobody means what a search or a filter hides.
std::vector<std::size_t> chosen_rows(App& app);
/// "All: 12 layers displayed of 14 total layers"
std::string count_line(App& app);

/// Sorts the rows anew, and counts which layers are in use.
void refresh(App& app);
void add_layer(App& app, bool frozen_in_viewports);
void delete_chosen(App& app);
void make_current(App& app, std::size_t layer);
void rename(App& app, std::size_t layer, std::string_view typed);

// --- filters: those saved are known by their places ----------------------------

const std::vector<LayerFilter>& filters(App& app);
void store(App& app, const std::vector<LayerFilter>& filters);
std::string filter_name(App& app, std::size_t filter);

void new_property_filter(App& app);
void new_group_filter(App& app);
void edit_filter(App& app, std::size_t saved);
/// OK in the dialog.
void accept(App& app, LayerFilterEditor edited);
void rename_filter(App& app, std::size_t saved, std::string_view name);
void delete_filter(App& app, std::size_t saved);
/// The chosen layers join a group, or leave it.
void add_chosen(App& app, std::size_t group);
void remove_chosen(App& app, std::size_t group);

/// Which layers stand in lists outside of the manager: its filter may hold for them too. They stay
/// until such a list opens anew.
const std::vector<bool>& offered(App& app, bool opens);

}  // namespace layer_manager
}  // namespace quv
