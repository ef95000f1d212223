#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "model/document.h"

namespace quv {

class App;

/// The panel beside the canvas: properties or a list.
struct Palettes {
    enum Kind : std::uint8_t { Properties, Layers, Blocks };
    bool open = false;
    Kind kind = Properties;
    std::string search;

    /// Letter case does not matter.
    bool finds(std::string_view name) const;
};

// What their buttons and rows do.
namespace palettes {

void show(App& app, Palettes::Kind kind);
/// Closes the panel only when it shows this already.
void toggle(App& app, Palettes::Kind kind);

void make_layer_current(App& app, std::size_t layer);
/// The same without a step of UNDO, as one chooses a pen.
void draw_on_layer(App& app, std::size_t layer);
/// Turns one of a layer's flags: on, frozen, locked.
void toggle_layer(App& app, std::size_t layer, bool Layer::*flag);
/// A new layer, which becomes the current one.
void add_layer(App& app);

void select_references(App& app, std::string_view block);

}  // namespace palettes
}  // namespace quv
