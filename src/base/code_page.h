#pragma once

#include <string>
#include <string_view>

namespace quv {

/// Converts a text of an older program to UTF-8. The code page, such as "windows-1251" or "cp850",
/// tells which characters its bytes mean. An unknown code page counts as Windows-1252.
std::string utf8_from(std::string_view text, const std::string& code_page);
bool is_single_byte(const std::string& code_page);
inline std::string utf8_from_windows_1252(std::string_view text) {
    return utf8_from(text, "windows-1252");
}

}  // namespace quv
