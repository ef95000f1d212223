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
    bool asked_for = false;  // since the last frame: Tab leads there first
    Kind kind = Properties;
    std::string search;
    std::string refused_name;  // why a layer didn't get its new name

    /// Letter case does not matter.
    bool finds(std::string_view name) const;
};

// What their buttons and rows do.
namespace palettes {

void show(App& app, Palettes::Kind kind);
/// Closes the panel only when it shows this already.
void toggle(App& app, Palettes::Kind kind);

void select_references(App& app, std::string_view block);

}  // namespace palettes
}  // namespace quv
