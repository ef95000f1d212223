/*
 * Manages named snapshots of the layer settings, which are kept in the settings of the drawing.
 * Each frame reads the whole list again, and the buttons change a copy that `store` writes back
 * through `edit_drawing`. The dialog object carries the picked index, the typed name and the
 * notice from frame to frame.
 */
#include "model/layers/layer_states.h"

#include <algorithm>

#include "app/layers/layer_manager.h"
#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using States = std::vector<LayerState>;

// Replaces the whole list under one key, so `states` must hold all states, not just the changed
// one.
void store(App& app, const States& states) {
    app.edit_drawing("Layer state", [&](EditContext& edit) {
        edit.set_setting(layer_states::key, layer_states::to_json(states));
    });
}

void restore(App& app, LayerStatesDialog& dialog, const LayerState& state) {
    app.edit_drawing("Restore layer state",
                     [&](EditContext& edit) { layer_states::restore(edit, state); });
    dialog.notice = message("Restored {}.", state.name);
}

/// Returns the name that the user has typed for a layer state. If another state already has this
/// name, tells the user and returns nothing.
std::optional<std::string> free_name(LayerStatesDialog& dialog, const States& states,
                                     const LayerState* own = nullptr) {
    std::string name(trim(dialog.name));
    // `own` is recognized by its address, so it must point into this same `states`. This lets a
    // state be renamed to its present name without clashing with itself.
    const auto has_name = [&](const LayerState& state) {
        return &state != own && same_name(state.name, name);
    };
    if (std::ranges::none_of(states, has_name)) return name;
    dialog.notice =
        message("There is already a state named {}. Pick it and press Update to replace it.", name);
    return {};
}

// Takes the list by value because it appends to it. The new state comes last and becomes the
// picked one: with three states before, `picked` is 3. If the name is taken, nothing is stored and
// the notice of `free_name` stays.
void save_new(App& app, LayerStatesDialog& dialog, States states) {
    const auto name = free_name(dialog, states);
    if (!name) return;
    states.push_back({*name, layer_states::capture(app.space().doc.layers)});
    store(app, states);
    dialog.picked = states.size() - 1;
    dialog.notice = message("Saved {}.", *name);
}

void list(App& app, LayerStatesDialog& dialog, const States& states) {
    const ScrollArea area("states", {.height = 160, .fill = theme::field, .gap = 0});
    if (states.empty()) {
        muted_text("None yet. Type a name below and press New to save the current layer settings.");
    }
    for (std::size_t i = 0; i < states.size(); ++i) {
        const LayerState& state = states[i];
        const bool pressed = list_row(message("{}    ({} layers)", state.name, state.layers.size()),
                                      dialog.picked == i);
        // Picking a row also copies its name into the field, replacing what was typed there, so
        // that Rename starts from the present name.
        if (pressed || is_reached()) {
            dialog.picked = i;
            dialog.name = state.name;
        }
        if (is_clicked_twice()) restore(app, dialog, state);
    }
}

void buttons(App& app, LayerStatesDialog& dialog, States states) {
    const bool has_name = !trim(dialog.name).empty();
    // `picked` outlives the list of a single frame. An index of 2 is no longer valid once only two
    // states are left, so it is checked against the present size.
    const bool is_picked = dialog.picked && *dialog.picked < states.size();
    // Points into this function's own copy, which is then stored. It is null when nothing is
    // picked; the buttons that use it are disabled then.
    LayerState* picked = is_picked ? &states[*dialog.picked] : nullptr;
    const Row row;
    if (button("New",
               {.enabled = has_name, .tooltip = "Save the current layer settings under this name"}))
        return save_new(app, dialog, states);
    if (button("Update", {.enabled = is_picked,
                          .tooltip = "Replace the picked state with the current settings"})) {
        picked->layers = layer_states::capture(app.space().doc.layers);
        store(app, states);
        dialog.notice = "Updated.";
    }
    if (button("Restore", {.enabled = is_picked})) restore(app, dialog, *picked);
    if (button("Rename", {.enabled = is_picked && has_name,
                          .tooltip = "Rename the picked state to the name above"})) {
        if (const auto name = free_name(dialog, states, picked)) {
            picked->name = *name;
            store(app, states);
        }
    }
    if (button("Delete", {.enabled = is_picked})) {
        states.erase(states.begin() + static_cast<std::ptrdiff_t>(*dialog.picked));
        // After the erasure, the old index would mean the following state or lie past the end.
        dialog.picked.reset();
        store(app, states);
    }
    if (button("Close", {.cancels = true})) app.dialogs.close<LayerStatesDialog>();
}

}  // namespace

void show_dialog(Frame& frame, LayerStatesDialog& dialog) {
    App& app = frame.app;
    const Modal modal("Layer States Manager", 470);
    const States states = layer_states::read(app.space().doc.settings);
    text("Saved layer states");
    list(app, dialog, states);
    {
        const Form form({.fields = 200});
        field("Name", dialog.name, {.returns_each_change = true});
    }
    // Comes after the list and the name field, so the buttons act on the row and the name of this
    // frame. The notice follows last and can show the result at once.
    buttons(app, dialog, states);
    if (!dialog.notice.empty()) muted_text(dialog.notice);
}

}  // namespace quv::ui
