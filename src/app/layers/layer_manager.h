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

/// The state of the layer manager, a window with a table of all layers of the drawing.
struct LayerManager {
    bool open = false;
    /// Whether the user has opened the window since the last frame. The Tab key then moves the
    /// focus into this window first.
    bool asked_for = false;
    std::string search;
    /// The index of the filter: 0 accepts all layers, 1 those in use, and higher numbers are saved
    /// filters. It stays when the window is closed.
    std::size_t filter = 0;
    bool inverted = false;  // whether the table lists the layers that the filter rejects
    bool filters_hidden = false;
    bool descending = false;
    /// Whether the last click was in this window and not in the drawing. Then Delete erases no
    /// objects.
    bool clicked_last = false;
    /// The indices of the chosen layers, in the order in which they were chosen.
    std::vector<std::size_t> chosen;
    /// The layer that was last chosen without Shift. A click with Shift chooses all layers from
    /// this one to the clicked one.
    std::size_t last_chosen = 0;
    std::optional<std::size_t> renamed, renamed_filter;
    /// The layer that was added last. The user then types its first name. Both edits get the same
    /// `EditRun`, so that one UNDO takes back both.
    struct Added {
        std::size_t layer = 0;
        EditRun run;
    };
    std::optional<Added> added;
    std::string notice;

    /// The drawing whose layers are in `chosen`, and how many layers it had when the user chose
    /// them. If the drawing or the number is another one now, the indices in `chosen` may mean
    /// other layers.
    struct Known {
        std::uint64_t drawing = 0;
        std::size_t layers = 0;
        friend bool operator==(const Known&, const Known&) = default;
    } known;

    /// Everything that determines which layers the filter accepts.
    struct Filtered {
        std::uint64_t layers = 0;  // version of the layers (`Space::layers_version`)
        std::size_t filter = 0;
        Props settings;  // settings of the drawing, which include the saved filters
        /// For the filter of layers in use: whether each layer is in use.
        std::optional<std::vector<bool>> used;
        friend bool operator==(const Filtered&, const Filtered&) = default;
    };
    Cached<Filtered, std::vector<bool>> accepted;

    /// The user's choices that determine which layers the table lists, and in which order.
    struct Order {
        std::uint64_t drawing = 0;
        std::size_t filter = 0;
        std::string search;
        bool inverted = false, descending = false;
        friend bool operator==(const Order&, const Order&) = default;
    };
    /// Everything that determines the order of the rows. As long as it stays the same, the table
    /// keeps its rows in their places. So a user who renames a layer or changes its properties
    /// finds the layer where it was, even if the filter no longer accepts it.
    struct Rows {
        Order order;
        std::size_t layers = 0;  // number of layers
        /// The conditions of the saved filter. If the user changes them, the rows are sorted anew.
        /// The filter's name and its list of layer names are left out: renaming a layer changes
        /// that list, too, but must not sort the rows anew.
        LayerFilter filter;
        /// For a group filter: whether each layer belongs to the group.
        std::vector<bool> group;
        friend bool operator==(const Rows&, const Rows&) = default;
    };
    std::optional<Rows> sorted_by;
    std::vector<std::size_t> rows;
    /// The filter, the search and the state of the layers when `rows` was last updated. If any of
    /// these has changed, the layers that have become acceptable are inserted into `rows`.
    std::optional<std::pair<Filtered, Order>> completed_for;

    /// Whether each layer is listed outside of the manager, for example in the ribbon.
    Cached<Known, std::vector<bool>> listed_elsewhere;
    Cached<Props, std::vector<LayerFilter>> filters;
};

/// The dialog that edits the conditions of a layer filter.
struct LayerFilterEditor {
    LayerFilter filter;
    std::optional<std::size_t> saved;  // index of the edited filter; nothing for a new one
};

struct LayerStatesDialog {
    std::optional<std::size_t> picked;
    std::string name, notice;
};

struct LayerSettings {};

namespace layer_manager {

inline constexpr std::size_t built_in = 2;  // number of filters that come before the saved ones

void open(App& app);
/// Adapts the state to the drawing that is shown now, before each frame. The indices of the chosen
/// layers would mean other layers in another drawing, or when UNDO has changed the list of layers.
void follow(App& app);

/// Returns the layers of the table, from top to bottom.
const std::vector<std::size_t>& rows(App& app);
/// Returns the chosen layers that the table lists. Layers that a search or filter hides are left
/// out, as the user doesn't see that they are chosen.
std::vector<std::size_t> chosen_rows(App& app);
/// Returns a line such as "All: 12 layers displayed of 14 total layers".
std::string count_line(App& app);

/// Sorts the rows anew, and finds out again which layers are in use.
void refresh(App& app);
void add_layer(App& app, bool frozen_in_viewports);
void delete_chosen(App& app);
void make_current(App& app, std::size_t layer);
void rename(App& app, std::size_t layer, std::string_view typed);

// --- filters: `saved` and `group` are indices among the saved filters ---

const std::vector<LayerFilter>& filters(App& app);
void store(App& app, const std::vector<LayerFilter>& filters);
std::string filter_name(App& app, std::size_t filter);

void new_property_filter(App& app);
void new_group_filter(App& app);
void edit_filter(App& app, std::size_t saved);
/// Stores the filter that the dialog has edited, after "OK".
void accept(App& app, LayerFilterEditor edited);
void rename_filter(App& app, std::size_t saved, std::string_view name);
void delete_filter(App& app, std::size_t saved);
/// Adds the chosen layers to a group filter.
void add_chosen(App& app, std::size_t group);
void remove_chosen(App& app, std::size_t group);

/// Returns for each layer whether lists outside of the manager show it. The user can choose that
/// these lists follow the manager's filter. The answer changes only when such a list is opened
/// (`opens`), or when the number of layers changes.
const std::vector<bool>& listed_elsewhere(App& app, bool opens);

}  // namespace layer_manager
}  // namespace quv
