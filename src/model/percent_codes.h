#pragma once

#include <string>
#include <string_view>

namespace quv::text {

/// Replaces codes by the characters for which they stand: %%c by Ø, %%d by °, %%p by ±. Few
/// keyboards have these characters, so users type the codes, and DXF files contain them.
std::string replace_percent_codes(std::string_view text);

inline constexpr std::string_view stroke = "\u0336";  // strikes out the character before it
std::string struck_out(std::string_view text);

/// Replaces each \P, the code for a line break, by a line break.
std::string replace_line_codes(std::string_view text);

/// Stands for a line break where only one line can be shown. It looks like a space.
inline constexpr std::string_view line_end = " \u2028";

enum class Lines : bool { One, Several };
/// Returns the text that the user means by the input `typed`. Codes such as %%c become characters.
/// If the text may have several lines, \P becomes a line break. `before` is the text as it was
/// before the user edited it. If `before` contains \P, as the path "C:\Plans" does, each \P in
/// `typed` stays as it is, and doesn't become a line break.
std::string interpret_typed(std::string_view typed, Lines lines, std::string_view before = {});

}  // namespace quv::text
