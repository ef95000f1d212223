#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace quv::csv {

/// The texts of a table, row by row. All rows have the same length.
using Cells = std::vector<std::vector<std::string>>;

/// Reads comma-separated values as spreadsheets write them. In countries with a decimal comma they
/// write semicolons between the values, which is recognised. Values are not changed: they keep
/// their blanks, for example. Fails if there are more rows or columns than a table can show.
Result<Cells> read_cells(std::string_view text);

}  // namespace quv::csv
