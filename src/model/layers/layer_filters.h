#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"
#include "model/document.h"

namespace quv {

/// A saved selection of layers. It is either a group, which lists their names, or a set of
/// conditions for their properties.
struct LayerFilter {
    std::string name = "Filter";
    bool group = false;               // the filter lists names, and its conditions don't count
    std::vector<std::string> layers;  // names of the layers in a group
    std::string pattern;              // condition for the name, see `name_fits`; empty: any name
    std::optional<bool> on, frozen, locked, plot;
    std::optional<Color> color;
    std::optional<std::string> linetype;

    /// Returns for each layer whether the filter accepts it. Answers for all layers at once, since
    /// a group may have thousands of names to compare.
    std::vector<bool> accepted(const std::vector<Layer>& present) const;
    friend bool operator==(const LayerFilter&, const LayerFilter&) = default;
};

// Layer filters are stored in a setting of the drawing.
namespace layer_filters {

inline constexpr std::string_view key = "layerFilters";
std::vector<LayerFilter> read(const Props& settings);
Json to_json(const std::vector<LayerFilter>& filters);

/// Whether a pattern fits the name of a layer, regardless of letter case. A pattern with "*" or "?"
/// describes the whole name. Any other pattern describes a part of it: "wall" fits "A-WALL-1".
bool name_fits(std::string_view pattern, std::string_view name);

}  // namespace layer_filters
}  // namespace quv
