#include "app/interface/palettes.h"

#include <algorithm>

#include "app/app.h"
#include "app/interface/interface_options.h"
#include "base/text.h"

namespace quv {

bool Palettes::finds(std::string_view name) const {
    return ascii_lower(name).find(ascii_lower(search)) != std::string::npos;
}

namespace palettes {

constexpr std::string_view layer_step = "Layer properties";

namespace {

bool may_be_current(App& app, const Layer& layer) {
    if (layer.frozen) {
        app.say(message("Layer {} is frozen. Thaw it before making it current.", layer.name));
    }
    return !layer.frozen;
}

}  // namespace

void show(App& app, Palettes::Kind kind) {
    app.interface->clean_screen = false;
    app.palettes->open = true;
    app.palettes->kind = kind;
    app.palettes->search.clear();
}

void toggle(App& app, Palettes::Kind kind) {
    const bool shown =
        app.palettes->open && app.palettes->kind == kind && !app.interface->clean_screen;
    if (!shown) return show(app, kind);
    app.palettes->open = false;
}

void make_layer_current(App& app, std::size_t layer) {
    if (!may_be_current(app, app.space().doc.layers[layer])) return;
    app.edit(std::string(layer_step),
             [&](EditContext& edit) { edit.set_current_layer(static_cast<std::uint32_t>(layer)); });
}

void draw_on_layer(App& app, std::size_t layer) {
    Document& doc = app.space().doc;
    if (may_be_current(app, doc.layers[layer]))
        doc.current_layer = static_cast<std::uint32_t>(layer);
}

void toggle_layer(App& app, std::size_t layer, bool Layer::*flag) {
    const Document& doc = app.space().doc;
    if (flag == &Layer::frozen && layer == doc.current_layer && !doc.layers[layer].frozen)
        return app.say("The current layer cannot be frozen.");
    app.edit(std::string(layer_step), [&](EditContext& edit) {
        bool& state = edit.layers_mut()[layer].*flag;
        state = !state;
    });
}

void add_layer(App& app) {
    app.edit(std::string(layer_step), [](EditContext& edit) {
        std::vector<Layer>& layers = edit.layers_mut();
        const auto is_taken = [&](const std::string& name) {
            return std::ranges::count(layers, name, &Layer::name) > 0;
        };
        const std::string name = next_free_name("Layer", is_taken, layers.size());
        layers.emplace_back().name = name;
        edit.set_current_layer(static_cast<std::uint32_t>(layers.size() - 1));
    });
}

void select_references(App& app, std::string_view block) {
    Picks references = app.space().doc.indices_matching([&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        return insert && insert->name == block;
    });
    app.say(message("{} insert{} of {} selected.", references.size(), plural(references.size()),
                    block));
    app.space().selection.set(std::move(references));
}

}  // namespace palettes
}  // namespace quv
