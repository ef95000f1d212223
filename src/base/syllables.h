#pragma once

#include <string>
#include <string_view>

// Devanagari, Thai, Khmer and others write several characters as one sign, whose parts stand
// around each other in an order of their own. Each such syllable that is shown gets a number
// beyond those of all characters, by which fonts know it like a letter.
namespace quv {

inline constexpr char32_t first_syllable = 0x110000, last_syllable = 0x116FFF;
constexpr bool is_syllable(char32_t form) {
    return form >= first_syllable && form <= last_syllable;
}

/// Whether the character belongs to a script of syllables.
constexpr bool forms_syllables(char32_t character) {
    return (character >= 0x900 && character < 0x10A0) ||  // Devanagari to Myanmar
           (character >= 0x1780 && character < 0x1800);   // Khmer
}

/// Puts a syllable in the place of its first character, and 0 in those of the others.
void join_syllables(std::u32string& characters);
std::u32string letters_of_syllable(char32_t syllable);

}  // namespace quv
