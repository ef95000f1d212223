#pragma once

#include <string>
#include <string_view>

// The letters of every alphabet, for texts that users read. One letter may become
// several: "ß" becomes "SS".
namespace quv {

std::string upper_case(std::string_view text);
std::string lower_case(std::string_view text);
/// A letter as words begin with it. Georgian ones stay as they are.
std::string capital(std::string_view letter);

bool is_letter(char32_t character);
bool is_upper_case(char32_t letter);
bool is_lower_case(char32_t letter);

}  // namespace quv
