#pragma once

#include "app/app.h"

// The parts of the layer manager's window.
namespace quv::ui {

void layer_filters(App& app);
void layer_table(App& app);

}  // namespace quv::ui
