#pragma once

#include <string>

#include "model/document.h"

namespace quv::csv {

/// Returns a list of all objects in the model and on the layouts, as comma-separated values for
/// spreadsheets. Each line has the main properties of one object.
std::string object_list(const Document& document);

}  // namespace quv::csv
