#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

// Finds where characters and words end as readers see them, in any script. What a reader takes for
// one letter may be several characters: an accent or a skin colour belongs to the character before
// it. And Japanese has words without blanks between them. All places are counted in bytes, and lie
// between two characters.
namespace quv {

/// Returns where the letter before a place begins.
std::size_t letter_before(std::string_view text, std::size_t place);
/// Returns where the letter after a place ends.
std::size_t letter_after(std::string_view text, std::size_t place);

/// Returns where the last word before a place begins, or with `word_after` the next word after it.
/// White space belongs to no word.
std::size_t word_before(std::string_view text, std::size_t place);
std::size_t word_after(std::string_view text, std::size_t place);
/// Returns the word, the white space or the punctuation mark at a place.
std::string_view word_at(std::string_view text, std::size_t place);

/// Returns the places where a line may end although there is no blank: between characters of
/// scripts that are written without blanks, such as Chinese, Japanese and Thai.
std::vector<std::size_t> line_ends(std::string_view text);

}  // namespace quv
