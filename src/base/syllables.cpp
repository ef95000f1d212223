/*
 * Gives each run of characters that forms one sign a single number, and turns such a number back
 * into its characters. Both directions use one table for the whole process, guarded by a mutex.
 * Numbers are handed out in order of first use and stay valid until the program ends.
 */
#include "base/syllables.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>

namespace quv {
namespace {

/// Never destroyed: workers may still measure text while the program ends.
struct Known {
    std::mutex mutex;
    std::map<std::u32string, char32_t, std::less<>> numbers;
    // Indexed by number minus `first_syllable`. The views point into the keys of `numbers`, which
    // stay in place because a map doesn't move its nodes and nothing is erased.
    std::deque<std::u32string_view> letters;
};
Known& known() {
    static auto* known = new Known;
    return *known;
}

/// 0 when there are too many.
char32_t number_of(const std::u32string& letters) {
    Known& all = known();
    const std::lock_guard lock(all.mutex);
    const auto found = all.numbers.find(letters);
    if (found != all.numbers.end()) return found->second;
    // Numbers run from 0x110000 to 0x116FFF, so there is room for 28,672 syllables.
    const char32_t next = first_syllable + static_cast<char32_t>(all.letters.size());
    if (!is_syllable(next)) return 0;
    all.letters.emplace_back(all.numbers.emplace(letters, next).first->first);
    return next;
}

bool belongs_to_last(char32_t character) {
    const int kind =
        u_getIntPropertyValue(static_cast<UChar32>(character), UCHAR_GRAPHEME_CLUSTER_BREAK);
    return kind == U_GCB_EXTEND || kind == U_GCB_SPACING_MARK || kind == U_GCB_ZWJ;
}

/// The mark that takes the vowel from a consonant, which then joins the next one.
bool joins_next(char32_t character) {
    constexpr int virama = 9;
    return u_getCombiningClass(static_cast<UChar32>(character)) == virama;
}

}  // namespace

void join_syllables(std::u32string& characters) {
    constexpr std::size_t longest = 32;
    for (std::size_t begin = 0, end; begin < characters.size(); begin = end) {
        end = begin + 1;
        if (!forms_syllables(characters[begin])) continue;
        // For example, U+0915 U+094D U+0937 is one run: the second character extends the first and
        // joins the third to it. A run ends after 32 characters, and the rest starts another.
        while (end < std::min(characters.size(), begin + longest) &&
               (belongs_to_last(characters[end]) ||
                (joins_next(characters[end - 1]) && forms_syllables(characters[end])))) {
            ++end;
        }
        if (end - begin == 1) continue;
        const char32_t syllable = number_of(characters.substr(begin, end - begin));
        if (syllable == 0) continue;
        characters[begin] = syllable;
        // The zeros keep the length of the text, so the indices of all other characters still
        // hold.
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
