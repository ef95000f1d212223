#pragma once

#include <string>

#include "model/document.h"

namespace quv::csv {

/// Every object of the model and of each layout with its main properties, one on a
/// line, for spreadsheets.
std::string object_list(const Document& document);

}  // namespace quv::csv
