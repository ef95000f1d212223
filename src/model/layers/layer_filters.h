#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"
#include "model/document.h"

namespace quv {

/// A saved choice of layers: a list of their names, or what they have in common.
struct LayerFilter {
    std::string name = "Filter";
    bool group = false;               // a list, and nothing else counts
    std::vector<std::string> layers;  // of a group
    std::string pattern;              // empty: any name
    std::optional<bool> on, frozen, locked, plot;
    std::optional<Color> color;
    std::optional<std::string> linetype;

    /// Which of these it accepts. A group may have thousands of names.
    std::vector<bool> accepted(const std::vector<Layer>& present) const;
    friend bool operator==(const LayerFilter&, const LayerFilter&) = default;
};

// The drawing keeps its filters among its settings.
namespace layer_filters {

inline constexpr std::string_view key = "layerFilters";
std::vector<LayerFilter> read(const Props& settings);
Json to_json(const std::vector<LayerFilter>& filters);

/// A pattern with "*" or "?" describes the whole name, any other a part of it. Letter
/// case does not matter.
bool name_fits(std::string_view pattern, std::string_view name);

}  // namespace layer_filters
}  // namespace quv
