#pragma once

#include <optional>
#include <string>
#include <string_view>

// Compares the text of a dimension in a DXF file with the length that the dimension measures.
namespace quv::io_dxf {

/// Whether two texts say the same, such as "12.5 m" and "12,50m". Blanks, zeros at the end of
/// decimals, and the difference between a decimal point and a comma don't count.
bool read_alike(std::string_view one, std::string_view other);

/// Returns the text of a dimension with "<>" in place of its length, so that the text can follow
/// the length. "12.50 m" gives "<> m" for the measured length "12.5".
///
/// Returns nothing if the text doesn't contain the length exactly once. Also returns nothing if
/// other parts of the text depend on the length: limits, fractions, feet with inches, or a second
/// unit in brackets.
std::optional<std::string> following_text(std::string_view shown, std::string_view measured);

/// Returns the largest number of decimals in a text: 2 for "1.13". Some programs write the last
/// decimal as a raised text of its own. It then stands on the next line, so "1.13\n5" gives 3.
std::size_t most_decimals(std::string_view text);

}  // namespace quv::io_dxf
