#pragma once

#include "app/app.h"

// What shows layers: the parts of the manager's window, and the fields of one layer.
namespace quv::ui {

/// Colour, linetype and lineweight of a layer, as three fields or cells. What is picked there
/// goes to all layers that are meant.
void layer_looks(App& app, std::size_t index, const std::vector<std::size_t>& meant);
void layer_filters(App& app);
void layer_table(App& app);

}  // namespace quv::ui
