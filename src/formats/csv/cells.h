#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace quv::csv {

/// Rows of equal length.
using Cells = std::vector<std::vector<std::string>>;

/// Reads comma-separated values as spreadsheets write them; those of countries with a decimal
/// comma separate by semicolons. Cells stay exactly as they are. A text with more of them than a
/// table can show is refused.
Result<Cells> read_cells(std::string_view text);

}  // namespace quv::csv
