#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"
#include "model/edit.h"

namespace quv {

/// The properties that all layers of a drawing had when the user saved this state. `layers` has a
/// record for each layer, by its name.
struct LayerState {
    std::string name;
    Props layers;
};

// Reads and writes layer states, which are stored in a setting of the drawing.
namespace layer_states {

inline constexpr std::string_view key = "layerStates";
std::vector<LayerState> read(const Props& settings);
Json to_json(const std::vector<LayerState>& states);

/// Returns the present properties of all layers, to be saved.
Props capture(const std::vector<Layer>& layers);
/// Gives the layers the properties that they have in a saved state. Layers that the state lacks
/// don't change. The current layer is never frozen.
void restore(EditContext& edit, const LayerState& state);

}  // namespace layer_states
}  // namespace quv
