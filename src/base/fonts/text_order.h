#pragma once

#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"

// Hebrew and Arabic run from right to left, and letters of many scripts join their neighbours.
// Texts are stored in the order in which one reads them; these give what stands on a line.
namespace quv {

/// Where a word could be parted. It comes along from web pages, and nothing is to be seen of it.
inline constexpr char32_t soft_hyphen = 0xAD;

/// Whether each character of a text stands by itself, after the one before it.
bool stands_as_stored(std::string_view text);
/// Whether anything in a text runs from right to left.
bool runs_leftwards(std::string_view text);
bool runs_leftwards(char32_t character);
/// A paragraph runs as its first letter does, whatever follows.
bool begins_leftwards(std::string_view paragraph);
/// Puts marks before those lines of a paragraph that would run otherwise by themselves.
void keep_direction(std::span<std::string> lines);

/// A paragraph, or the part of one that shows on a line and runs as all of it does.
struct TextLine {
    std::string_view text;
    bool to_left;

    TextLine(std::string_view part, bool to_left) : text(part), to_left(to_left) {}
    template <std::convertible_to<std::string_view> Text>
    TextLine(const Text& paragraph)  // NOLINT: texts are handed over as they are
        : TextLine(paragraph, begins_leftwards(paragraph)) {}
    /// The same as a paragraph of its own.
    std::string alone() const;
};
/// Whether writing joins two letters, which marks don't part.
bool are_joined(char32_t first, char32_t second);
bool is_mark(char32_t character);

struct ShownCharacter {
    char32_t form;           // joined to its neighbours; 0: the letter before it shows it, too
    std::size_t begin, end;  // in the text
    int level = 0;           // of parts that run the other way; odd ones run leftwards
};
/// A line from left to right.
std::vector<ShownCharacter> shown_order(const TextLine& line);

/// Hands out the forms of a line from left to right.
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

struct StandingForm {
    char32_t form;
    std::size_t place;  // in the text
    int level = 0;      // as above
};
/// The forms of a paragraph from left to right; its letters tell which way each of them runs.
std::vector<StandingForm> put_in_order(const std::u32string& forms, const std::u32string& letters);

/// The forms of the characters in the order of the text, one for each of them. Syllables stand
/// for several (syllables.h).
std::u32string joined_forms(std::string_view text);
/// Whether a character is a form of Arabic letters, joined or alone.
constexpr bool is_joined_form(char32_t character) {
    return (character >= 0xFB50 && character < 0xFE00) ||
           (character >= 0xFE70 && character < 0xFEFF);
}
/// The letters of which a form is one; of all others the character itself.
std::u32string letters_of(char32_t form);
/// The same, between joiners where it is joined: what a font needs that has the form in its
/// tables only.
std::u32string drawn_letters_of(char32_t form);

}  // namespace quv
