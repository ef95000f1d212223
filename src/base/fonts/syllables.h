#pragma once

#include <string>
#include <string_view>

// Some scripts, such as Devanagari, Thai and Khmer, draw several characters as one sign. The parts
// of the sign stand above, below or beside each other, in an order of their own. This program calls
// such a group of characters a syllable. Each syllable that a text uses gets a number above those
// of all Unicode characters. So fonts, widths and plots treat a syllable like a single character.
//
// Example: the Thai "ก้" consists of U+0E01 and U+0E49. The first syllable that the program meets
// has the number 0x110000, the next one 0x110001.
//
// A letter may also be stored with separate accents, as in file names from other systems. "e" and a
// combining accent become the single character "é". If Unicode has no such character, the group
// gets a number like a syllable.
namespace quv {

inline constexpr char32_t first_syllable = 0x110000, last_syllable = 0x116FFF;
constexpr bool is_syllable(char32_t form) {
    return form >= first_syllable && form <= last_syllable;
}

constexpr bool is_accent(char32_t character) { return character >= 0x300 && character < 0x370; }
/// Whether a character belongs to a script that writes syllables as one sign.
constexpr bool forms_syllables(char32_t character) {
    return (character >= 0x900 && character < 0x10A0) ||   // Devanagari to Myanmar
           (character >= 0x1100 && character < 0x1200) ||  // the parts of Korean syllables
           (character >= 0x1780 && character < 0x1800);    // Khmer
}

/// Finds the groups of characters that fonts draw as one sign (syllables). Replaces the first
/// character of each group by a single character that stands for the whole group, and the others by
/// 0. The single character is Unicode's own if there is one, such as "é". Otherwise it is the
/// number that `syllable_of` returns.
void join_syllables(std::u32string& characters);
/// Returns the number that stands for a syllable, a group of characters that fonts draw as one
/// sign. The first syllable that the program meets gets the number 0x110000, and each new one the
/// next number. Returns 0 when all numbers are taken.
char32_t syllable_of(const std::u32string& letters);
std::u32string letters_of_syllable(char32_t syllable);

}  // namespace quv
