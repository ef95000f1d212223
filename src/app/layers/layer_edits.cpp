/*
 * Checks and carries out what users do to layers: switching properties, freezing, renaming,
 * adding, deleting and choosing the current one. A layer is passed as an index into the document's
 * layers, so callers must hold indices that fit the document as it is now. Checks that can refuse
 * come first; the change itself then runs as a lambda in `App::edit_drawing`, which makes it a
 * step of UNDO. `draw_on` differs: it writes the current layer straight into the document.
 * Viewports keep their frozen layers by name, so edits there turn indices into names.
 */
#include "app/layers/layer_edits.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/carry_over.h"
#include "base/letters.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/layers/layer_names.h"
#include "model/layers/layer_use.h"
#include "model/layouts/layout.h"

namespace quv::layers {
namespace {

// The key in `Layer::kept`. `is_set` and `put` have to use the same one, or a click would change a
// setting that the icon doesn't show.
constexpr std::string_view new_vp_freeze = "newVpFreeze";

constexpr const char* step_name = "Layer properties";

}  // namespace

// clang-format off
constexpr std::array<Toggle, 5> toggles{{
    {"On", &Layer::on, "On or off",
     {.icon = "bulb", .tooltip = "On: click to turn the layer off"},
     {.icon = "bulboff", .tooltip = "Off: click to turn the layer on"}},
    {"Freeze", &Layer::frozen, "Freeze or thaw",
     {.icon = "snowflake", .tooltip = "Frozen: click to thaw"},
     {.icon = "sun", .tooltip = "Thawed: click to freeze"}},
    {"Lock", &Layer::locked, "Lock or unlock",
     {.icon = "lockshut", .tooltip = "Locked: click to unlock"},
     {.icon = "lockopen", .tooltip = "Unlocked: click to lock", .faint = true}},
    {"Plot", &Layer::plot, "",
     {.icon = "plot", .tooltip = "Plots: click to leave this layer off plots"},
     {.icon = "plot_off", .tooltip = "Does not plot: click to plot it"}},
    {"New VP Freeze", nullptr, "",
     {.icon = "vpfrozen", .tooltip = "New VP Freeze: frozen in new viewports. Click to thaw."},
     {.icon = "vpthaw",
      .tooltip = "New VP Freeze: click to freeze this layer in viewports made from now on"}},
}};
// clang-format on

bool Toggle::is_set(const Layer& layer) const {
    // A null `flag` stands for this one setting. A second toggle without a member would read and
    // write the same key.
    return flag ? layer.*flag : layer.kept.is_true(new_vp_freeze);
}
void Toggle::put(Layer& layer, bool on) const {
    if (flag) {
        layer.*flag = on;
    } else {
        layer.kept.set_flag(new_vp_freeze, on);
    }
}

// The toggle is recognised by its member pointer, so a copy of it works as well. Thawing passes
// for the current layer, too: if layer 3 is current and already frozen, the first two tests fail,
// but `frozen` is true and the answer is yes.
bool can_turn(const Document& document, std::size_t layer, const Toggle& toggle) {
    return toggle.flag != &Layer::frozen || layer != document.current_layer ||
           document.layers[layer].frozen;
}

Outcome turn(App& app, std::size_t layer, const Toggle& toggle, std::string_view step) {
    if (!can_turn(app.space().doc, layer, toggle))
        return Failure{"The current layer cannot be frozen."};
    app.edit_drawing(std::string(step), [&](EditContext& edit) {
        Layer& turned = edit.layers_mut()[layer];
        toggle.put(turned, !toggle.is_set(turned));
    });
    return Done{};
}

void set_for_all(App& app, const std::vector<std::size_t>& chosen, const Toggle& toggle, bool on) {
    app.edit_drawing(step_name, [&](EditContext& edit) {
        for (const std::size_t layer : chosen) {
            Layer& changed = edit.layers_mut()[layer];
            // Layers that already have the wanted state are passed over before `can_turn` is
            // asked. With layers 2 and 5 chosen and 5 current, freezing changes only 2 and reports
            // nothing about 5.
            if (toggle.is_set(changed) != on && can_turn(edit.document(), layer, toggle))
                toggle.put(changed, on);
        }
    });
}

namespace {

/// Returns the index of the active viewport in its layout; nothing if there is no such viewport.
std::optional<std::size_t> active_place(const Drawing& drawing) {
    if (drawing.in_viewport()) return drawing.sheet->inside->viewport;
    const Layout* layout = drawing.on_paper() ? drawing.current_layout() : nullptr;
    // The test for an empty list protects the next line, where `size() - 1` would wrap round to a
    // huge number.
    if (!layout || layout->viewports.empty()) return {};
    // The stored index may lie past the end: with three viewports and a stored 5, the result is 2.
    return std::min(layout->active_viewport, layout->viewports.size() - 1);
}

}  // namespace

// The pointer leads into the layout's own vector, so don't keep it across an edit that changes the
// viewports.
const Viewport* active_viewport(const Drawing& drawing) {
    const auto place = active_place(drawing);
    return place ? &drawing.current_layout()->viewports[*place] : nullptr;
}

void freeze_in_viewport(App& app, const std::vector<std::size_t>& chosen, bool frozen) {
    const Drawing& on = app.drawing();
    const auto viewport = active_place(on);
    if (!viewport) return;
    app.edit_drawing("VP freeze", [&](EditContext& edit) {
        std::vector<Layout>& layouts = edit.layouts_mut();
        // The edit gets the viewport as an index and looks up the layout again, since it has to
        // write to the list from `layouts_mut`.
        Layout& layout = layouts[*layout::find(layouts, on.sheet->layout)];
        layer_names::list(layout.viewports[*viewport].frozen_layers, on.model.doc.layers, chosen,
                          frozen);
    });
}

namespace {

// Shared by `make_current` and `draw_on`, so that both refuse a frozen layer with the same words.
Outcome may_be_current(const Layer& layer) {
    if (!layer.frozen) return Done{};
    return Failure{message("Layer {} is frozen. Thaw it before making it current.", layer.name)};
}

}  // namespace

Outcome make_current(App& app, std::size_t layer) {
    const Outcome may = may_be_current(app.space().doc.layers[layer]);
    if (may) {
        app.edit_drawing(step_name, [&](EditContext& edit) {
            edit.set_current_layer(static_cast<std::uint32_t>(layer));
        });
    }
    return may;
}

Outcome draw_on(App& app, std::size_t layer) {
    Document& doc = app.space().doc;
    const Outcome may = may_be_current(doc.layers[layer]);
    if (!may) return may;
    doc.current_layer = static_cast<std::uint32_t>(layer);
    // Has to follow the assignment, since it is given the space with its new current layer.
    carry_over(app.drawing(), app.space());
    if (!app.space().selection.empty())
        app.say(
            "The selected objects stay on their layers. Use the Properties palette to move them.");
    return may;
}

Outcome may_be_renamed(const Document& document, std::size_t layer) {
    if (!blocks::is_still_attached(document.blocks, document.layers[layer])) return Done{};
    return Failure{
        "This layer belongs to an attached drawing. To rename it, bind the drawing with XREF "
        "Bind."};
}

Outcome rename(App& app, std::size_t layer, std::string_view typed, std::optional<EditRun> run) {
    if (Outcome may = may_be_renamed(app.space().doc, layer); !may) return may;
    const auto name = layer_names::check(app.space().doc.layers, layer, typed);
    if (!name) return Failure{name.reason()};
    // Layer "0" keeps its name. A valid name typed for it ends here without an edit and without a
    // reason for refusal.
    if (app.space().doc.layers[layer].name == "0") return Done{};
    app.edit_drawing(
        step_name, [&](EditContext& edit) { layer_names::rename(edit, layer, *name); }, run);
    return Done{};
}

void change(App& app, const std::vector<std::size_t>& chosen,
            const std::function<void(Layer&)>& change, std::optional<EditRun> run) {
    app.edit_drawing(
        step_name,
        [&](EditContext& edit) {
            for (const std::size_t layer : chosen) change(edit.layers_mut()[layer]);
        },
        run);
}

namespace {

void freeze_in_viewports(EditContext& edit, const std::string& name) {
    const auto has_viewports = [](const Layout& layout) { return !layout.viewports.empty(); };
    // Asks the read-only document first, so that the layouts are not opened for writing if there
    // is nothing to freeze in.
    if (std::ranges::none_of(edit.document().layouts, has_viewports)) return;
    for (Layout& layout : edit.layouts_mut()) {
        // Appends without looking for the name, which relies on the layer having just been made.
        for (Viewport& viewport : layout.viewports) viewport.frozen_layers.push_back(name);
    }
}

}  // namespace

std::optional<std::size_t> add(App& app, const NewLayer& wanted) {
    const auto make = [&](EditContext& edit) {
        std::vector<Layer>& layers = edit.layers_mut();
        const auto is_taken = [&](const std::string& name) {
            return find_name(layers, name, &Layer::name) != layers.end();
        };
        // Counts up from `first_number`: if 1 and 2 are taken, the layer gets 3.
        const std::string name = next_free_name("Layer", is_taken, wanted.first_number);
        layers.emplace_back().name = name;
        if (wanted.current) edit.set_current_layer(static_cast<std::uint32_t>(layers.size() - 1));
        if (!wanted.frozen_in_viewports) return;
        // This setting is for viewports made later; the next call covers those that exist. The
        // index works because the rows of `toggles` stand in the order of the enum `Toggles`.
        toggles[NewVpFreeze].put(layers.back(), true);
        freeze_in_viewports(edit, name);
    };
    if (!app.edit_drawing(step_name, make, wanted.run)) return std::nullopt;
    // The layer was appended, so it is the last one.
    return app.space().doc.layers.size() - 1;
}

void erase(App& app, const std::vector<std::size_t>& chosen) {
    app.finish();
    // Deleting a layer changes the indices of later layers, and objects know their layer by its
    // index. While a block is open, only the objects of this block would get the new indices.
    if (block_editor::has_to_close_first(app)) return;
    std::vector<Result<std::string>> messages;
    const bool made = app.edit_drawing("Delete layer", [&](EditContext& edit) {
        messages = manage::delete_chosen_layers(edit, chosen);
    });
    // Without the edit, the messages would tell of deletions that didn't happen.
    if (!made) return;
    for (const Result<std::string>& line : messages) {
        line ? app.say(*line) : app.say(line.failure());
    }
}

void log_refusal(App& app, const Outcome& outcome) {
    if (!outcome) app.say(outcome.failure());
}

std::vector<bool> in_use(App& app) {
    Drawing& drawing = app.drawing();
    // A copy, because the loop below merges a second list into it.
    std::vector<bool> used = drawing.model.usage.layers(drawing.model.doc);
    Space& shown = drawing.space();
    // The two documents may have different numbers of layers. Entries added here start as unused.
    used.resize(shown.doc.layers.size());
    // In model space, the first list is already the whole answer.
    if (&shown == &drawing.model) return used;
    const std::vector<bool>& here = shown.usage.layers(shown.doc);
    for (std::size_t i = 0; i < used.size(); ++i) used[i] = used[i] || here[i];
    return used;
}

}  // namespace quv::layers
