#include "base/fonts/syllables.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>

namespace quv {
namespace {

/// All syllables that texts have used so far, and the numbers that the program has given them. A
/// syllable is a group of characters that is drawn as one sign. This list is never destroyed:
/// workers may still measure text while the program ends.
struct Known {
    std::mutex mutex;
    std::map<std::u32string, char32_t, std::less<>> numbers;
    std::deque<std::u32string_view> letters;
};
Known& known() {
    static auto* known = new Known;
    return *known;
}

bool belongs_to_last(char32_t character) {
    const int kind =
        u_getIntPropertyValue(static_cast<UChar32>(character), UCHAR_GRAPHEME_CLUSTER_BREAK);
    return kind == U_GCB_EXTEND || kind == U_GCB_SPACING_MARK || kind == U_GCB_ZWJ ||
           kind == U_GCB_V || kind == U_GCB_T;
}

/// Whether a character is a virama. This mark takes the vowel from a consonant, which then forms
/// one sign with the next consonant.
bool joins_next(char32_t character) {
    constexpr int virama = 9;
    return u_getCombiningClass(static_cast<UChar32>(character)) == virama;
}

/// Whether a character forms one sign with the accents behind it. Hebrew and Arabic letters don't:
/// they have several forms, and their accents are drawn by themselves.
bool takes_accents(char32_t character) {
    return u_isgraph(static_cast<UChar32>(character)) && !is_accent(character) &&
           u_charDirection(static_cast<UChar32>(character)) != U_RIGHT_TO_LEFT &&
           u_charDirection(static_cast<UChar32>(character)) != U_RIGHT_TO_LEFT_ARABIC;
}

/// Returns one character that stands for a group of characters which are drawn as one sign. If
/// Unicode has such a character, it is used, such as "é" for "e" and an accent. Otherwise the
/// program gives the group a number of its own (`syllable_of`). These numbers are higher than those
/// of all Unicode characters.
char32_t composed_character(const std::u32string& letters) {
    std::u16string units;
    for (const char32_t letter : letters) {
        if (letter > 0xFFFF) return syllable_of(letters);
        units += static_cast<char16_t>(letter);
    }
    UErrorCode error = U_ZERO_ERROR;
    UChar whole[2];
    const auto size = static_cast<std::int32_t>(units.size());
    const std::int32_t left =
        unorm2_normalize(unorm2_getNFCInstance(&error), units.data(), size, whole, 2, &error);
    return U_SUCCESS(error) && left == 1 ? whole[0] : syllable_of(letters);
}

}  // namespace

char32_t syllable_of(const std::u32string& letters) {
    Known& all = known();
    const std::lock_guard lock(all.mutex);
    const auto found = all.numbers.find(letters);
    if (found != all.numbers.end()) return found->second;
    const char32_t next = first_syllable + static_cast<char32_t>(all.letters.size());
    if (!is_syllable(next)) return 0;
    all.letters.emplace_back(all.numbers.emplace(letters, next).first->first);
    return next;
}

void join_syllables(std::u32string& characters) {
    constexpr std::size_t longest = 32;
    for (std::size_t begin = 0, end; begin < characters.size(); begin = end) {
        end = begin + 1;
        const bool has_accent = end < characters.size() && is_accent(characters[end]) &&
                                takes_accents(characters[begin]);
        if (!has_accent && !forms_syllables(characters[begin])) continue;
        while (end < std::min(characters.size(), begin + longest) &&
               (belongs_to_last(characters[end]) ||
                (joins_next(characters[end - 1]) && forms_syllables(characters[end])))) {
            ++end;
        }
        if (end - begin == 1) continue;
        const char32_t composed = composed_character(characters.substr(begin, end - begin));
        if (composed == 0) continue;
        characters[begin] = composed;
        std::fill_n(characters.begin() + static_cast<std::ptrdiff_t>(begin) + 1, end - begin - 1,
                    U'\0');
    }
}

std::u32string letters_of_syllable(char32_t syllable) {
    Known& all = known();
    const std::lock_guard lock(all.mutex);
    return std::u32string(all.letters.at(syllable - first_syllable));
}

}  // namespace quv
