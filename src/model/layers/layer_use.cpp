#include "model/layers/layer_use.h"

#include <algorithm>

#include "base/text.h"
#include "model/every_entity.h"

namespace quv::manage {

std::vector<bool> layers_in_use(const Document& document) {
    const std::vector<Layer>& layers = document.layers;
    std::vector<bool> used(layers.size());
    const auto note = [&](std::size_t layer) {
        if (layer < used.size()) used[layer] = true;
    };
    note(0);
    note(document.current_layer);
    using Found = std::vector<std::uint32_t>;  // neighbours mostly lie on one layer
    const auto look = [](const Entity& entity, const EntityRun&, Found& found) {
        if (found.empty() || found.back() != entity.layer) found.push_back(entity.layer);
    };
    for (const Found& found : look_through<Found>(document, look)) {
        std::ranges::for_each(found, note);
    }
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (equal_ignoring_case(layers[i].name, "defpoints")) note(i);
    }
    return used;
}

namespace {

/// Viewports know their frozen layers by name, whatever its letter case. A name that
/// fits no layer any more would freeze the next one that gets it.
void forget_frozen(EditContext& edit) {
    const auto is_gone = [&](const std::string& name) {
        return std::ranges::none_of(edit.document().layers, [&](const Layer& layer) {
            return equal_ignoring_case(layer.name, name);
        });
    };
    const auto names_gone = [&](const Viewport& viewport) {
        return std::ranges::any_of(viewport.frozen_layers, is_gone);
    };
    const auto concerns = [&](const Layout& layout) {
        return std::ranges::any_of(layout.viewports, names_gone);
    };
    if (std::ranges::none_of(edit.document().layouts, concerns)) return;
    for (Layout& layout : edit.layouts_mut()) {
        for (Viewport& viewport : layout.viewports) std::erase_if(viewport.frozen_layers, is_gone);
    }
}

}  // namespace

void delete_layers(EditContext& edit, const std::vector<bool>& kept) {
    std::vector<std::uint32_t> place(kept.size());
    std::uint32_t next = 0;
    for (std::size_t i = 0; i < kept.size(); ++i) place[i] = kept[i] ? next++ : 0;
    const auto place_of = [&](std::uint32_t layer) {
        return layer < place.size() ? place[layer] : 0;  // what had no layer lies on "0"
    };
    change_everywhere(
        edit, [&](const Entity& entity) { return place_of(entity.layer) != entity.layer; },
        [&](Entity& entity) { entity.layer = place_of(entity.layer); });
    const std::uint32_t current = place_of(edit.document().current_layer);
    std::vector<Layer>& layers = edit.layers_mut();
    std::size_t row = 0;
    std::erase_if(layers, [&](const Layer&) { return !kept[row++]; });
    edit.set_current_layer(current);
    forget_frozen(edit);
}

std::vector<std::string> delete_chosen_layers(EditContext& edit,
                                              const std::vector<std::size_t>& chosen) {
    const std::vector<Layer>& layers = edit.document().layers;
    const std::vector<bool> used = layers_in_use(edit.document());
    std::vector<bool> kept(layers.size(), true);
    std::vector<std::string> staying;
    for (const std::size_t layer : chosen) {
        if (layer >= layers.size()) continue;
        kept[layer] = used[layer];
        if (used[layer]) staying.push_back(layers[layer].name);
    }
    std::vector<std::string> messages;
    if (const auto count = static_cast<std::size_t>(std::ranges::count(kept, false))) {
        delete_layers(edit, kept);
        messages.push_back(message("Deleted {} layer{}.", count, plural(count)));
    }
    if (!staying.empty()) {
        messages.push_back(
            message("Not deleted: {}. Layer 0, Defpoints, the current layer and "
                    "layers with objects on them stay.",
                    quv::join(staying, ", ")));
    }
    return messages;
}

}  // namespace quv::manage
