#pragma once

#include <string>
#include <string_view>

// Devanagari, Thai, Khmer and others write several characters as one sign, whose parts stand
// around each other in an order of their own. Each such syllable that is shown gets a number
// beyond those of all characters, by which fonts know it like a letter. So does a letter with an
// accent of its own, as other systems have them in the names of files, where no character is both.
namespace quv {

inline constexpr char32_t first_syllable = 0x110000, last_syllable = 0x116FFF;
constexpr bool is_syllable(char32_t form) {
    return form >= first_syllable && form <= last_syllable;
}

constexpr bool is_accent(char32_t character) { return character >= 0x300 && character < 0x370; }
/// Whether the character belongs to a script of syllables.
constexpr bool forms_syllables(char32_t character) {
    return (character >= 0x900 && character < 0x10A0) ||   // Devanagari to Myanmar
           (character >= 0x1100 && character < 0x1200) ||  // the parts of Korean syllables
           (character >= 0x1780 && character < 0x1800);    // Khmer
}

/// Puts a syllable in the place of its first character, and 0 in those of the others.
void join_syllables(std::u32string& characters);
/// The number of what fonts draw as one sign; 0 when there are too many.
char32_t syllable_of(const std::u32string& letters);
std::u32string letters_of_syllable(char32_t syllable);

}  // namespace quv
