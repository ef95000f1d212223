#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Objects know their layer by its place in the table, so deleting a layer renumbers
// those behind it wherever they are used.
namespace quv::manage {

/// The layers that may never be deleted: "0", "Defpoints", the current one and those
/// with an object on them, in the model, on sheets or in blocks.
std::vector<bool> layers_in_use(const Document& document);

/// Deletes the layers that are not kept. None of them may be in use.
void delete_layers(EditContext& edit, const std::vector<bool>& kept);

/// LAYDEL: deletes those of the chosen layers that may go. What to tell the user.
std::vector<Result<std::string>> delete_chosen_layers(EditContext& edit,
                                                      const std::vector<std::size_t>& chosen);

}  // namespace quv::manage
