#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

namespace quv {

class App;

/// The panel beside the canvas, which shows properties, layers or blocks.
struct Palettes {
    enum Kind : std::uint8_t { Properties, Layers, Blocks };
    bool open = false;
    /// Whether the user has opened the panel since the last frame. The Tab key then moves the focus
    /// into this panel first.
    bool asked_for = false;
    Kind kind = Properties;
    std::string search;
    /// Whether the last click was in this panel and not in the drawing. If the panel lists layers,
    /// Delete then erases no objects.
    bool clicked_last = false;

    /// The last new name of a layer that was refused. The field keeps it and shows the reason.
    struct RefusedName {
        std::uint64_t drawing = 0;
        std::string layer, typed, why;
    } refused_name;
    /// New names of layers that were renamed in the panel. The cards of these layers stay in the
    /// list until the search changes, even if the names don't match the search.
    std::vector<std::string> named;
    /// The index of the layer whose options are open.
    std::optional<std::size_t> opened_card;

    /// Whether a name contains the searched text. Letter case does not matter.
    bool finds(std::string_view name) const;
};

// Actions of the panels' buttons and rows.
namespace palettes {

void show(App& app, Palettes::Kind kind);
/// Closes the panel if it shows the given kind of content. Otherwise opens the panel with this
/// content.
void toggle(App& app, Palettes::Kind kind);

void select_references(App& app, std::string_view block);

}  // namespace palettes
}  // namespace quv
