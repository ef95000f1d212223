#pragma once

#include <string>

#include "model/edit.h"

// LAYISO isolates some layers: it turns all others off. Until this ends, a setting of the drawing
// stores which layers were on before.
namespace quv::layer_isolation {

bool is_on(const Props& settings);
/// Stores which layers are on, before some are isolated. If layers are isolated already, keeps what
/// was stored the first time.
void note_shown_layers(EditContext& edit);
/// Turns the layers on and off again as they were before some were isolated. Returns false if no
/// layers are isolated.
bool end(EditContext& edit);
void rename_layer(EditContext& edit, const std::string& before, const std::string& now);

}  // namespace quv::layer_isolation
