#include "base/fonts/text_order.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "base/fonts/syllables.h"

namespace quv {
namespace {

UChar32 number_of(char32_t character) { return static_cast<UChar32>(character); }

template <class Test>
bool has_any(std::string_view text, const Test& test) {
    // All callers search for combining accents, Hebrew letters or later characters of Unicode. So
    // the search begins at the first byte that can begin one of these. In UTF-8, accents begin with
    // 0xCC or 0xCD, and characters from Hebrew on with 0xD6 or more.
    const auto may = [](char byte) {
        const auto first = static_cast<unsigned char>(byte);
        return first >= 0xD6 || first == 0xCC || first == 0xCD;
    };
    auto first = std::ranges::find_if(text, may);
    for (auto at = static_cast<std::size_t>(first - text.begin()); at < text.size();) {
        if (test(next_character(text, at))) return true;
    }
    return false;
}

/// Whether a character is invisible and only affects its neighbours: a joiner or a mark of
/// direction.
bool only_guides(char32_t character) {
    return u_hasBinaryProperty(number_of(character), UCHAR_BIDI_CONTROL) ||
           u_hasBinaryProperty(number_of(character), UCHAR_JOIN_CONTROL);
}

/// Returns a text in UTF-16 with one unit for each character. A character that needs two units is
/// replaced by another one that runs in the same direction.
std::u16string in_units(const std::u32string& characters) {
    std::u16string units;
    for (const char32_t character : characters) {
        units += character <= 0xFFFF         ? static_cast<char16_t>(character)
                 : runs_leftwards(character) ? u'\u05D0'
                                             : u'\uFFFC';
    }
    return units;
}

int joining_of(char32_t character) {
    return u_getIntPropertyValue(number_of(character), UCHAR_JOINING_TYPE);
}

/// The neighbours to which a letter is joined.
struct Joined {
    bool to_last = false, to_next = false;
    bool operator==(const Joined&) const = default;
};
Joined joined_as(char32_t form) {
    const int kind = u_getIntPropertyValue(number_of(form), UCHAR_DECOMPOSITION_TYPE);
    return {kind == U_DT_FINAL || kind == U_DT_MEDIAL, kind == U_DT_INITIAL || kind == U_DT_MEDIAL};
}

constexpr char32_t joiner = 0x200D, lam = 0x644, first_lam_alef = 0xFEF5;

std::u32string between_joiners(std::u32string letters, Joined joined) {
    if (joined.to_last) letters.insert(0, 1, joiner);
    if (joined.to_next) letters += joiner;
    return letters;
}

/// Returns the key in `known_forms` for a joined form of an Arabic letter. `alef` is 0, except for
/// ligatures of the letters lam and alef.
std::uint64_t key_of(char32_t letter, char32_t alef, Joined joined) {
    return std::uint64_t{alef} << 32 | letter << 2 | int{joined.to_last} << 1 | int{joined.to_next};
}

/// Returns Unicode's characters for the joined forms of Arabic letters, by the keys that `key_of`
/// gives.
const std::unordered_map<std::uint64_t, char32_t>& known_forms() {
    static const auto* forms = [] {
        auto* all = new std::unordered_map<std::uint64_t, char32_t>;
        for (char32_t form = 0xFB50; form < 0xFEFF; ++form) {
            const std::u32string letters = letters_of(form);
            if (letters.size() == 1) all->emplace(key_of(letters[0], 0, joined_as(form)), form);
            if (letters.size() == 2 && form >= first_lam_alef)
                all->emplace(key_of(letters[0], letters[1], joined_as(form)), form);
        }
        return all;
    }();
    return *forms;
}

/// Replaces letters by their joined forms, in Arabic and other scripts of Asia and Africa. Accents
/// between two letters don't separate them.
void join_letters(std::u32string& characters) {
    std::vector<std::size_t> letters;
    for (std::size_t i = 0; i < characters.size(); ++i) {
        if (!is_mark(characters[i])) letters.push_back(i);
    }
    const auto& forms = known_forms();
    Joined joined;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        char32_t& letter = characters[letters[i]];
        char32_t* next = i + 1 < letters.size() ? &characters[letters[i + 1]] : nullptr;
        joined = {joined.to_next, false};
        if (letter == lam && next) {
            if (const auto both = forms.find(key_of(lam, *next, joined)); both != forms.end()) {
                letter = both->second;
                *next = 0;
                ++i;
                continue;
            }
        }
        joined.to_next = next && are_joined(letter, *next);
        const int kind = joining_of(letter);
        if (kind == U_JT_NON_JOINING || kind == U_JT_JOIN_CAUSING) continue;
        if (const auto form = forms.find(key_of(letter, 0, joined)); form != forms.end()) {
            letter = form->second;
        } else if (joined != Joined()) {
            // Unicode has no characters for the joined forms of some letters, as in Kurdish and
            // Syriac. The program gives each of these forms a number above those of all Unicode
            // characters, as it does for syllables (syllables.h). Their glyphs are found in the
            // tables of the font.
            if (const char32_t sign = syllable_of(between_joiners({letter}, joined))) letter = sign;
        }
    }
}

std::u32string characters_of(std::string_view text) {
    std::u32string characters;
    for (std::size_t at = 0; at < text.size();) characters += next_character(text, at);
    return characters;
}

/// Invisible characters that affect the direction of their neighbours as a Latin, a Hebrew or an
/// Arabic letter does. Arabic letters need a mark of their own: "10-20" is shown as "20-10" behind
/// them, but not behind Hebrew letters.
constexpr std::u32string_view rightward_mark = U"\u200E", leftward_mark = U"\u200F",
                              arabic_mark = U"\u061C";

/// Returns the invisible mark that has the direction of a letter. Returns an empty text for a
/// character without a direction, such as a blank.
std::u32string_view mark_like(char32_t letter) {
    switch (u_charDirection(number_of(letter))) {
        case U_LEFT_TO_RIGHT:
            return rightward_mark;
        case U_RIGHT_TO_LEFT:
            return leftward_mark;
        case U_RIGHT_TO_LEFT_ARABIC:
            return arabic_mark;
        default:
            return {};
    }
}

/// Returns the invisible mark that has the direction of a text's first letter.
std::u32string_view first_mark(const std::u32string& characters) {
    for (const char32_t character : characters) {
        if (const auto mark = mark_like(character); !mark.empty()) return mark;
    }
    return rightward_mark;
}

bool begins_leftwards(const std::u32string& characters) {
    return first_mark(characters) != rightward_mark;
}

std::string marked(std::u32string_view mark, std::string_view line) {
    std::string marked;
    append_utf8(marked, mark[0]);
    return marked.append(line);
}

struct Close {
    void operator()(UBiDi* order) const { ubidi_close(order); }
};

}  // namespace

bool runs_leftwards(char32_t character) {
    if (character < 0x590) return false;
    switch (u_charDirection(number_of(character))) {
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC:
        case U_RIGHT_TO_LEFT_EMBEDDING:
        case U_RIGHT_TO_LEFT_OVERRIDE:
        case U_RIGHT_TO_LEFT_ISOLATE:
            return true;
        default:
            return false;
    }
}

bool begins_leftwards(std::string_view paragraph) {
    return runs_leftwards(paragraph) && begins_leftwards(characters_of(paragraph));
}

void keep_direction(std::span<std::string> lines) {
    if (std::ranges::none_of(lines, [](const auto& line) { return runs_leftwards(line); })) return;
    std::u32string paragraph;
    for (const std::string& line : lines) paragraph += characters_of(line);
    const std::u32string_view mark = first_mark(paragraph);
    for (std::string& line : lines) {
        const std::u32string characters = characters_of(line);
        // A line gets an invisible mark at its start if it would otherwise run in another direction
        // than the whole paragraph (`turns`).
        //
        // In an Arabic paragraph, a later line that begins with a number gets a mark, too. In the
        // whole paragraph, "10-20" is shown as "20-10", because Arabic letters stand before it. Now
        // that the line is a paragraph of its own, these letters are missing. The mark counts as an
        // Arabic letter, so "10-20" is still shown as "20-10".
        const bool turns = begins_leftwards(characters) != begins_leftwards(paragraph);
        const bool goes_on_with_number = mark == arabic_mark && &line != lines.data() &&
                                         !characters.empty() && mark_like(characters[0]).empty();
        if (turns || goes_on_with_number) line = marked(mark, line);
    }
}

std::string TextLine::as_own_paragraph() const {
    if (begins_leftwards(text) == to_left) return std::string(text);
    return marked(to_left ? leftward_mark : rightward_mark, text);
}

bool are_joined(char32_t first, char32_t second) {
    const int from = joining_of(first), to = joining_of(second);
    return (from == U_JT_DUAL_JOINING || from == U_JT_LEFT_JOINING || from == U_JT_JOIN_CAUSING) &&
           (to == U_JT_DUAL_JOINING || to == U_JT_RIGHT_JOINING || to == U_JT_JOIN_CAUSING);
}
bool is_mark(char32_t character) { return joining_of(character) == U_JT_TRANSPARENT; }

bool stands_as_stored(std::string_view text) {
    return !has_any(
        text, [](char32_t c) { return forms_syllables(c) || is_accent(c) || runs_leftwards(c); });
}
bool runs_leftwards(std::string_view text) {
    return has_any(text, [](char32_t c) { return runs_leftwards(c); });
}

std::u32string joined_forms(std::string_view text) {
    std::u32string forms = characters_of(text);
    join_syllables(forms);
    const auto joins = [](char32_t c) { return c >= 0x600 && are_joined(c, joiner); };
    if (std::ranges::any_of(forms, joins)) join_letters(forms);
    return forms;
}

static std::vector<PlacedForm> put_in_order(const std::u32string& forms,
                                            const std::u32string& letters, bool to_left) {
    std::vector<PlacedForm> placed;
    for (std::size_t i = 0; i < forms.size(); ++i)
        placed.push_back({only_guides(forms[i]) ? 0 : forms[i], i});
    if (!to_left && std::ranges::none_of(letters, [](char32_t c) { return runs_leftwards(c); }))
        return placed;
    const std::u16string units = in_units(letters);
    const auto size = static_cast<std::int32_t>(units.size());
    const std::unique_ptr<UBiDi, Close> order(ubidi_open());
    UErrorCode error = U_ZERO_ERROR;
    std::vector<std::int32_t> places(letters.size());
    ubidi_setPara(order.get(), units.data(), size, to_left ? 1 : 0, nullptr, &error);
    ubidi_getVisualMap(order.get(), places.data(), &error);
    if (U_FAILURE(error)) return placed;
    std::vector<PlacedForm> turned;
    for (const std::int32_t place : places) {
        PlacedForm& form = turned.emplace_back(placed[static_cast<std::size_t>(place)]);
        form.level = ubidi_getLevelAt(order.get(), place);
        if (form.level % 2 == 1)
            form.form = static_cast<char32_t>(u_charMirror(number_of(form.form)));
    }
    return turned;
}

std::vector<PlacedForm> put_in_order(const std::u32string& forms, const std::u32string& letters) {
    return put_in_order(forms, letters, begins_leftwards(letters));
}

std::vector<ShownCharacter> shown_order(const TextLine& line) {
    std::vector<ShownCharacter> stored;
    std::u32string characters;
    for (std::size_t at = 0; at < line.text.size();) {
        const std::size_t begin = at;
        characters += next_character(line.text, at);
        stored.push_back({characters.back(), begin, at});
    }
    if (!line.to_left && stands_as_stored(line.text)) return stored;
    std::vector<ShownCharacter> shown;
    for (const auto [form, place, level] :
         put_in_order(joined_forms(line.text), characters, line.to_left))
        shown.push_back({form, stored[place].begin, stored[place].end, level});
    return shown;
}

std::u32string letters_of(char32_t form) {
    if (is_syllable(form)) {
        std::u32string letters = letters_of_syllable(form), joined = letters;
        std::erase(joined, joiner);
        return joined.size() == 1 ? joined : letters;
    }
    if (!is_joined_form(form)) return {form};
    UErrorCode error = U_ZERO_ERROR;
    const auto unit = static_cast<UChar>(form);
    UChar letters[20];
    const std::int32_t size =
        unorm2_normalize(unorm2_getNFKCInstance(&error), &unit, 1, letters, 20, &error);
    if (U_FAILURE(error)) return {form};
    return {letters, letters + size};
}

std::u32string drawn_letters_of(char32_t form) {
    if (is_syllable(form)) return letters_of_syllable(form);
    return between_joiners(letters_of(form), joined_as(form));
}

}  // namespace quv
