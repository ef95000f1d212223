#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"
#include "model/document.h"

namespace quv {

/// A saved filter for the list of layers. It is either a group, which has the names of its layers,
/// or a set of conditions for the properties of layers.
struct LayerFilter {
    std::string name = "Filter";
    bool group = false;               // true: a group, whose conditions are ignored
    std::vector<std::string> layers;  // names of the layers in a group
    std::string pattern;              // pattern for the name (`name_fits`); empty: any name
    std::optional<bool> on, frozen, locked, plot;
    std::optional<Color> color;
    std::optional<std::string> linetype;

    /// Returns for each layer whether the filter accepts it. Checks all layers at once: if the
    /// filter is a group, it may have thousands of names, and a search for each single layer would
    /// take long.
    std::vector<bool> accepted(const std::vector<Layer>& present) const;
    friend bool operator==(const LayerFilter&, const LayerFilter&) = default;
};

// Reads and writes layer filters, which are stored in a setting of the drawing.
namespace layer_filters {

inline constexpr std::string_view key = "layerFilters";
std::vector<LayerFilter> read(const Props& settings);
Json to_json(const std::vector<LayerFilter>& filters);

/// Whether a pattern fits the name of a layer, regardless of letter case. A pattern with "*" or "?"
/// must match the whole name. Any other pattern only has to occur in the name: "wall" fits
/// "A-WALL-1".
bool name_fits(std::string_view pattern, std::string_view name);

}  // namespace layer_filters
}  // namespace quv
