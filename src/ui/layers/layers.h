#pragma once

#include "app/app.h"

// What shows layers: the parts of the manager's window, and the fields of one layer.
namespace quv::ui {

/// Colour, linetype and lineweight of a layer, as three fields or cells.
void layer_looks(App& app, std::size_t index);
void layer_filters(App& app);
void layer_table(App& app);

}  // namespace quv::ui
