#pragma once

#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"

// Texts are stored in the order in which they are read. On the line they may look different: Hebrew
// and Arabic run from right to left, and the letters of many scripts change their shape where they
// join their neighbours. These functions find what stands on a line, from left to right.
//
// A form is what a font draws for a character: the character itself, the joined form of an Arabic
// letter (Unicode has characters for most of these forms), or a syllable, which is a group of
// characters that is drawn as one sign (syllables.h).
//
// Example, with capitals for Hebrew letters: the text "room ABC" is shown as "room CBA".
namespace quv {

/// The soft hyphen marks where a word may be hyphenated. Texts from web pages contain it, and it is
/// never shown.
inline constexpr char32_t soft_hyphen = 0xAD;

/// Whether a line shows the characters of a text unchanged and in the same order. This is true for
/// most texts.
bool stands_as_stored(std::string_view text);
/// Whether a text has any character that runs from right to left.
bool runs_leftwards(std::string_view text);
bool runs_leftwards(char32_t character);
/// Whether a paragraph runs from right to left. Its first letter decides that for the whole
/// paragraph.
bool begins_leftwards(std::string_view paragraph);
/// Keeps the writing direction of a paragraph that was split into lines, each of which is now a
/// paragraph of its own. If the first letter of a line runs in the other direction, the whole line
/// would, too. So such a line gets an invisible mark of direction at its start.
void keep_direction(std::span<std::string> lines);

/// A paragraph or one of its lines, with the direction of the whole paragraph.
struct TextLine {
    std::string_view text;
    bool to_left;

    TextLine(std::string_view part, bool to_left) : text(part), to_left(to_left) {}
    template <std::convertible_to<std::string_view> Text>
    TextLine(const Text& paragraph)  // NOLINT: implicit, so that a text can be passed as it is
        : TextLine(paragraph, begins_leftwards(paragraph)) {}
    /// Returns the text of the line as a paragraph of its own that still runs in the same
    /// direction. If necessary, the result begins with an invisible mark that sets the direction.
    std::string as_own_paragraph() const;
};
/// Whether two letters are joined in writing, as in Arabic. Accents between them don't matter, so
/// callers leave them out (`is_mark`).
bool are_joined(char32_t first, char32_t second);
bool is_mark(char32_t character);

/// A character of a line, and the form in which it is drawn.
struct ShownCharacter {
    /// The form that a font draws for this character: the character itself, the joined form of an
    /// Arabic letter, or a syllable. A syllable is one form for several characters. The first of
    /// these characters has the form, and the others have 0.
    char32_t form;
    std::size_t begin, end;  // the character's first byte in the text, and the byte behind it
    int level = 0;           // nesting of directions; odd levels run from right to left
};
/// Returns the characters of a line as they stand from left to right.
std::vector<ShownCharacter> shown_order(const TextLine& line);

/// Calls `take(form)` for each form that a font must draw for a line, from left to right. A form is
/// a character, the joined form of an Arabic letter, or a syllable (syllables.h).
template <class Take>
void each_shown(std::string_view line, const Take& take) {
    if (stands_as_stored(line)) {
        for (std::size_t at = 0; at < line.size();) take(next_character(line, at));
    } else {
        for (const ShownCharacter& shown : shown_order(line)) {
            if (shown.form != 0) take(shown.form);
        }
    }
}

/// A form that a font draws (a character, the joined form of an Arabic letter, or a syllable), and
/// the character of the text that this form shows.
struct PlacedForm {
    char32_t form;
    std::size_t place;  // index of the character that is drawn in this form
    int level = 0;      // nesting of directions; odd levels run from right to left
};
/// Returns the forms of a paragraph (characters, joined forms of letters, and syllables) in the
/// order in which they are drawn, from left to right. `forms` has them in the order of the text.
/// `letters` has the character for each form, which tells its writing direction.
std::vector<PlacedForm> put_in_order(const std::u32string& forms, const std::u32string& letters);

/// Returns the form that a font draws for each character of a text, in the order of the text. If a
/// form stands for several characters, as a syllable does, the first of them has the form, and the
/// others have 0.
std::u32string joined_forms(std::string_view text);
/// Whether a character is one of Unicode's forms of Arabic letters, joined or alone.
constexpr bool is_joined_form(char32_t character) {
    return (character >= 0xFB50 && character < 0xFE00) ||
           (character >= 0xFE70 && character < 0xFEFF);
}
/// Returns the letters for which `form` stands: one letter for the joined form of an Arabic letter,
/// several for a ligature or a syllable. Any other character is returned as it is.
std::u32string letters_of(char32_t form);
/// Returns the letters for which `form` stands, such as the joined form of an Arabic letter. Unlike
/// `letters_of`, adds a joiner (U+200D) at each side where the form is joined to its neighbour.
/// With the joiners, a font finds the glyph of the joined form in its tables, even if it doesn't
/// list this form as a character.
std::u32string drawn_letters_of(char32_t form);

}  // namespace quv
