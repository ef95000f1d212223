#pragma once

#include <string>
#include <string_view>

namespace quv {

/// Texts of older programs as UTF-8. Which letters their bytes mean is a matter of the code
/// page: "windows-1251", "cp850". One that nobody knows counts as Windows-1252.
std::string utf8_from(std::string_view text, const std::string& code_page);
bool has_one_byte_a_letter(const std::string& code_page);
inline std::string utf8_from_windows_1252(std::string_view text) {
    return utf8_from(text, "windows-1252");
}

}  // namespace quv
