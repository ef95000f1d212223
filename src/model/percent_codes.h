#pragma once

#include <string>
#include <string_view>

namespace quv::text {

/// Ø, ° and ± are on few keyboards, so people write %%c, %%d and %%p, in DXF files as well.
std::string with_signs(std::string_view text);

inline constexpr std::string_view stroke = "\u0336";  // through the letter before it
std::string struck_out(std::string_view text);

/// \P begins another line, as in texts that people know from elsewhere.
std::string with_lines(std::string_view text);

/// Stands for the end of a line where only one line is shown, and looks like a blank.
inline constexpr std::string_view line_end = " \u2028";

enum class Lines : bool { One, Several };
/// What somebody means who types this for the drawing: its signs and, where there may be several
/// lines, \P as the end of one. Not in place of a text that held a \P, as the name of a folder.
std::string as_meant(std::string_view typed, Lines lines, std::string_view before = {});

}  // namespace quv::text
