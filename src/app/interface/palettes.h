#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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
    bool clicked_last = false;  // rather than the drawing, whose objects Delete erases

    /// What somebody has typed for a layer that can't be called so, and why.
    struct RefusedName {
        std::uint64_t drawing = 0;
        std::string layer, typed, why;
    } refused_name;
    /// New names of layers, whose cards stay until something else is sought.
    std::vector<std::string> named;
    /// The layer whose card has its menu open.
    std::optional<std::size_t> opened_card;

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
