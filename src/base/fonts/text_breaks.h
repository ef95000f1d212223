#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

// Where readers see a letter or a word end, in any script: an accent or a skin colour
// belongs to what stands before it, and Japanese has words without blanks.
// Places are counted in bytes, and stand between two characters.
namespace quv {

std::size_t letter_before(std::string_view text, std::size_t place);  // its beginning
std::size_t letter_after(std::string_view text, std::size_t place);   // its end

/// The beginning of the last word before the place, and of the next one after it. White
/// space belongs to no word.
std::size_t word_before(std::string_view text, std::size_t place);
std::size_t word_after(std::string_view text, std::size_t place);
/// What stands there: a word, white space or a mark.
std::string_view word_at(std::string_view text, std::size_t place);

/// Where a line may end without a blank: beside letters of scripts that are written without any,
/// such as Chinese, Japanese and Thai.
std::vector<std::size_t> line_ends(std::string_view text);

}  // namespace quv
