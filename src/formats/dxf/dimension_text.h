#pragma once

#include <optional>
#include <string>
#include <string_view>

// What the text of a received dimension says about its length.
namespace quv::io_dxf {

/// Whether two texts say the same to a reader, however many zeros their numbers end in.
bool read_alike(std::string_view one, std::string_view other);

/// "12.50 m" as "<> m". Nothing when more of the text depends on the length: limits, fractions,
/// feet with inches, other units in brackets.
std::optional<std::string> following_text(std::string_view shown, std::string_view measured);

/// The decimals of the number that has the most of them. A raised digit that is a text of its own
/// stands on the next line and is the last decimal: "1.13", "5".
std::size_t most_decimals(std::string_view text);

}  // namespace quv::io_dxf
