/*
 * Turns a line of UTF-8 text into the characters to draw from left to right, and leads drawn forms
 * back to their letters. shown_order decodes the line and returns it at once if stands_as_stored
 * finds nothing to change. Otherwise it takes the forms from joined_forms and, if some text runs
 * leftwards, the order from ICU. The steps share indexes, so the lists of characters, forms and
 * UTF-16 units must stay parallel.
 */
#include "base/text_order.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>

#include "base/syllables.h"

namespace quv {
namespace {

UChar32 number_of(char32_t character) { return static_cast<UChar32>(character); }

bool runs_leftwards(char32_t character) {
    if (character < 0x590) return false;
    switch (u_charDirection(number_of(character))) {
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC:
        // These marks count too, because an override can turn round even Latin letters.
        case U_RIGHT_TO_LEFT_EMBEDDING:
        case U_RIGHT_TO_LEFT_OVERRIDE:
        case U_RIGHT_TO_LEFT_ISOLATE:
            return true;
        default:
            return false;
    }
}

template <class Test>
bool has_any(std::string_view text, const Test& test) {
    // The first bytes of what comes before Hebrew are smaller.
    const auto may = [](char byte) { return static_cast<unsigned char>(byte) >= 0xD6; };
    // Hebrew starts at U+0590, stored as D6 90. In valid UTF-8 a byte this large starts a
    // character, so decoding can begin here.
    auto first = std::ranges::find_if(text, may);
    for (auto at = static_cast<std::size_t>(first - text.begin()); at < text.size();) {
        if (test(next_character(text, at))) return true;
    }
    return false;
}

/// Joiners and marks of direction.
bool only_guides(char32_t character) {
    return u_hasBinaryProperty(number_of(character), UCHAR_BIDI_CONTROL) ||
           u_hasBinaryProperty(number_of(character), UCHAR_JOIN_CONTROL);
}

/// One unit for each character: of those that need two another one that runs the same way.
std::u16string in_units(const std::u32string& characters) {
    // A surrogate pair would shift all later indexes. With one unit each, units[i] belongs to
    // characters[i].
    std::u16string units;
    for (const char32_t character : characters) {
        units += character <= 0xFFFF         ? static_cast<char16_t>(character)
                 : runs_leftwards(character) ? u'\u05D0'
                                             : u'\uFFFC';
    }
    return units;
}

struct Close {
    void operator()(UBiDi* order) const { ubidi_close(order); }
};

}  // namespace

bool stands_as_stored(std::string_view text) {
    return !has_any(text, [](char32_t c) { return forms_syllables(c) || runs_leftwards(c); });
}
bool runs_leftwards(std::string_view text) {
    return has_any(text, [](char32_t c) { return runs_leftwards(c); });
}

std::u32string joined_forms(std::string_view text) {
    std::u32string forms;
    for (std::size_t at = 0; at < text.size();) forms += next_character(text, at);
    join_syllables(forms);
    // Leaves out marks, digits and spaces, so a real space is not taken for the blank below.
    const auto joins = [](char32_t c) {
        return c >= 0x600 && c < 0x700 && u_charType(number_of(c)) == U_OTHER_LETTER;
    };
    if (std::ranges::none_of(forms, joins)) return forms;
    const std::u16string units = in_units(forms);
    std::u16string shaped(units.size(), 0);
    const auto size = static_cast<std::int32_t>(units.size());
    UErrorCode error = U_ZERO_ERROR;
    u_shapeArabic(units.data(), size, shaped.data(), size,
                  U_SHAPE_LETTERS_SHAPE | U_SHAPE_LENGTH_FIXED_SPACES_NEAR, &error);
    if (U_FAILURE(error)) return forms;
    for (std::size_t i = 0; i < forms.size(); ++i) {
        // An alef that is part of the lam before it leaves a blank.
        if (joins(forms[i])) forms[i] = shaped[i] == ' ' ? 0 : shaped[i];
    }
    return forms;
}

std::vector<ShownCharacter> shown_order(std::string_view line) {
    std::vector<ShownCharacter> stored;
    std::u32string characters;
    for (std::size_t at = 0; at < line.size();) {
        const std::size_t begin = at;
        characters += next_character(line, at);
        stored.push_back({characters.back(), begin, at});
    }
    if (stands_as_stored(line)) return stored;
    const std::u32string forms = joined_forms(line);
    for (std::size_t i = 0; i < forms.size(); ++i) {
        // A guide gets the form 0 but keeps its entry, and with it its range of bytes.
        stored[i].form = only_guides(forms[i]) ? 0 : forms[i];
    }
    if (!runs_leftwards(line)) return stored;
    // ICU keeps a pointer to these units, so they must outlive `order`.
    const std::u16string units = in_units(characters);
    const auto size = static_cast<std::int32_t>(units.size());
    const std::unique_ptr<UBiDi, Close> order(ubidi_open());
    UErrorCode error = U_ZERO_ERROR;
    std::vector<std::int32_t> places(stored.size());
    // Between words of both directions a line goes on to the right, as viewers of SVG have it.
    ubidi_setPara(order.get(), units.data(), size, 0, nullptr, &error);
    ubidi_getVisualMap(order.get(), places.data(), &error);
    // After a failure, further ICU calls do nothing, so one check covers both.
    if (U_FAILURE(error)) return stored;
    std::vector<ShownCharacter> shown;
    // Each place is a stored index, from left to right: "a" and two Hebrew letters give 0, 2, 1.
    for (const std::int32_t place : places) {
        ShownCharacter& character = shown.emplace_back(stored[static_cast<std::size_t>(place)]);
        character.leftwards = ubidi_getLevelAt(order.get(), place) % 2 == 1;
        // Odd levels run leftwards, where "(" has to be drawn as ")".
        if (character.leftwards)
            character.form = static_cast<char32_t>(u_charMirror(number_of(character.form)));
    }
    return shown;
}

std::u32string letters_of(char32_t form) {
    if (is_syllable(form)) return letters_of_syllable(form);
    // The second range stops before U+FEFF, which is no letter form.
    const bool is_form = (form >= 0xFB50 && form < 0xFE00) || (form >= 0xFE70 && form < 0xFEFF);
    if (!is_form) return {form};
    UErrorCode error = U_ZERO_ERROR;
    const auto unit = static_cast<UChar>(form);
    // The longest result, that of U+FDFA, has 18 units.
    UChar letters[20];
    const std::int32_t size =
        unorm2_normalize(unorm2_getNFKCInstance(&error), &unit, 1, letters, 20, &error);
    if (U_FAILURE(error)) return {form};
    return {letters, letters + size};
}

}  // namespace quv
