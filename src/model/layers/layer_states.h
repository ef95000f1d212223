#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"
#include "model/edit.h"

namespace quv {

/// How all layers of a drawing were at some time, by their names.
struct LayerState {
    std::string name;
    Props layers;
};

// The drawing keeps its layer states among its settings.
namespace layer_states {

inline constexpr std::string_view key = "layerStates";
std::vector<LayerState> read(const Props& settings);
Json to_json(const std::vector<LayerState>& states);

/// The layers as they are now.
Props capture(const std::vector<Layer>& layers);
/// Layers that the state doesn't know stay as they are, and the current one thawed.
void restore(EditContext& edit, const LayerState& state);

}  // namespace layer_states
}  // namespace quv
