#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "model/document.h"

namespace quv {

class App;

/// The lists beside the canvas.
struct Palettes {
    enum Kind : std::uint8_t { Layers, Blocks };
    bool open = false;
    Kind kind = Layers;
    std::string search;

    /// Letter case does not matter.
    bool finds(std::string_view name) const;
};

// What their rows do.
namespace palettes {

void make_layer_current(App& app, std::size_t layer);
/// Turns one of a layer's flags: on, locked.
void toggle_layer(App& app, std::size_t layer, bool Layer::*flag);
/// A new layer, which becomes the current one.
void add_layer(App& app);

void select_references(App& app, std::string_view block);

}  // namespace palettes
}  // namespace quv
