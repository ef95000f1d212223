#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

// Finds the ends of letters and words in texts of any script. A letter here is what readers take
// for one. It may consist of several characters: an accent or a skin colour belongs to the
// character before it. Words may follow each other without blanks, as in Japanese. A position is a
// number of bytes from the start of the text, and lies between two characters.
namespace quv {

/// Returns the last position before `place` where a letter begins.
std::size_t letter_before(std::string_view text, std::size_t place);
/// Returns the next position after `place` where a letter ends.
std::size_t letter_after(std::string_view text, std::size_t place);

/// `word_before` returns the last position before `place` where a word begins. `word_after` returns
/// the next such position after `place`. White space belongs to no word.
std::size_t word_before(std::string_view text, std::size_t place);
std::size_t word_after(std::string_view text, std::size_t place);
/// Returns the word, the white space or the punctuation mark at a position.
std::string_view word_at(std::string_view text, std::size_t place);

/// Returns the positions where a line may end although there is no blank. Scripts such as Chinese,
/// Japanese and Thai are written without blanks.
std::vector<std::size_t> line_ends(std::string_view text);

}  // namespace quv
