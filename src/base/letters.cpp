/*
 * Changes the letter case of UTF-8 text with ICU and compares names without regard to case. Whole
 * texts go through ICU's full case mapping, which may change their length. Comparison instead
 * folds one character at a time and then joins accents, so that both spellings of "ü" end up
 * equal. The functions keep no state.
 */
#include "base/letters.h"

#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include "base/text.h"

namespace quv {
namespace {

using Mapping = void(const char* locale, std::uint32_t options, icu::StringPiece text,
                     icu::ByteSink& result, icu::Edits* edits, UErrorCode& error);

// The empty locale is ICU's root locale, so the result doesn't depend on the system's language:
// "i" becomes "I" on a Turkish system, too. If ICU reports an error, the text comes back
// unchanged.
std::string mapped(std::string_view text, Mapping* mapping) {
    std::string result;
    icu::StringByteSink sink(&result, static_cast<std::int32_t>(text.size()));
    UErrorCode error = U_ZERO_ERROR;
    mapping("", 0, {text.data(), static_cast<std::int32_t>(text.size())}, sink, nullptr, error);
    return U_SUCCESS(error) ? result : std::string(text);
}

/// Joins combining accents with their letters: "u" and U+0308 become "ü".
std::string with_joined_accents(const std::string& text) {
    std::string result;
    icu::StringByteSink sink(&result, static_cast<std::int32_t>(text.size()));
    UErrorCode error = U_ZERO_ERROR;
    if (const icu::Normalizer2* joining = icu::Normalizer2::getNFCInstance(error))
        joining->normalizeUTF8(0, text, sink, nullptr, error);
    return U_SUCCESS(error) ? result : text;
}

UChar32 number_of(char32_t character) { return static_cast<UChar32>(character); }

}  // namespace

std::string upper_case(std::string_view text) { return mapped(text, icu::CaseMap::utf8ToUpper); }
std::string lower_case(std::string_view text) { return mapped(text, icu::CaseMap::utf8ToLower); }
std::string capital(std::string_view letter) {
    std::size_t at = 0;
    const UChar32 number = number_of(next_character(letter, at));
    // The Georgian letter U+10D0 is its own title case but has the capital U+1C90, so it stays.
    // For "d" the title case is "D", so `upper_case` is called.
    const bool is_only_for_whole_words = u_totitle(number) == number && u_toupper(number) != number;
    return is_only_for_whole_words ? std::string(letter) : upper_case(letter);
}

std::string folded(std::string_view text) {
    const auto is_ascii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
    if (std::ranges::all_of(text, is_ascii)) return ascii_lower(text);  // faster than the loop
    std::string result;
    result.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        const UChar32 letter = number_of(next_character(text, at));
        // Simple folding gives exactly one character for each character. Therefore "ß" doesn't
        // become "ss", and "Maße" stays different from "Masse".
        append_utf8(result, static_cast<char32_t>(u_foldCase(letter, U_FOLD_CASE_DEFAULT)));
    }
    return with_joined_accents(result);
}

bool same_name(std::string_view a, std::string_view b) { return a == b || folded(a) == folded(b); }

bool is_letter(char32_t character) { return u_isUAlphabetic(number_of(character)); }
bool is_upper_case(char32_t letter) { return u_isUUppercase(number_of(letter)); }
bool is_lower_case(char32_t letter) { return u_isULowercase(number_of(letter)); }

}  // namespace quv
