#pragma once

#include <string>

#include "model/edit.h"

// The command LAYISO isolates some layers by turning all others off. Until the isolation ends, a
// setting of the drawing stores which layers were on before.
namespace quv::layer_isolation {

bool is_on(const Props& settings);
/// Stores which layers are on. To be called before layers are isolated. If some layers are isolated
/// already, keeps the state that was stored first.
void note_shown_layers(EditContext& edit);
/// Ends the isolation: turns each layer on or off, as it was before. Returns false if no layers are
/// isolated.
bool end(EditContext& edit);
void rename_layer(EditContext& edit, const std::string& before, const std::string& now);

}  // namespace quv::layer_isolation
