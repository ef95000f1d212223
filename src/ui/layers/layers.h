#pragma once

#include "app/app.h"

// Widgets for layers: the parts of the layer manager's window, and fields for a single layer.
namespace quv::ui {

/// Shows colour, linetype and lineweight of a layer as three fields or cells. If the user changes
/// one of them, all layers in `meant` get the new value.
void layer_looks(App& app, std::size_t index, const std::vector<std::size_t>& meant);
void layer_filters(App& app);
void layer_table(App& app);

}  // namespace quv::ui
