#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Finds unused layers and deletes them. Objects know their layer by its index, so deleting a layer
// changes the index in all objects on later layers.
namespace quv::manage {

/// Returns for each layer whether it must stay: "0", "Defpoints", the current layer, and every
/// layer with an object in the model, on a sheet or in a block.
std::vector<bool> layers_in_use(const Document& document);

/// Deletes the layers for which `kept` is false. None of them may be in use.
void delete_layers(EditContext& edit, const std::vector<bool>& kept);

/// Deletes those of the chosen layers that are not in use, for the command LAYDEL. Returns messages
/// for the user.
std::vector<Result<std::string>> delete_chosen_layers(EditContext& edit,
                                                      const std::vector<std::size_t>& chosen);

}  // namespace quv::manage
