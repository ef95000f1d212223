#pragma once

#include <string>

#include "model/edit.h"

// While some layers are isolated, the drawing keeps among its settings which were on before.
namespace quv::layer_isolation {

bool is_on(const Props& settings);
/// Repeated isolation keeps what was noted first.
void note_shown_layers(EditContext& edit);
/// Layers are as they were before; false when nothing tells.
bool end(EditContext& edit);
void rename_layer(EditContext& edit, const std::string& before, const std::string& now);

}  // namespace quv::layer_isolation
