/*
 * Helps with text in UTF-8: trimming, comparing, splitting, replacing, checking and converting to
 * and from single characters. Whatever needs whole characters relies on `decode`, which also gives
 * a length for invalid bytes, so loops over damaged text still advance. Changes of case affect
 * ASCII letters only. Functions that return a std::string_view point into the caller's text, which
 * must outlive the result.
 */
#include "base/text.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace quv {
namespace {

constexpr char32_t replacement = 0xFFFD;

// Doesn't depend on the locale, and leaves the bytes of longer characters alone, since none of
// them lies between 'a' and 'z'.
char upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

// The characters that Unicode counts as white space. The zero-width space U+200B is not one of
// them.
bool is_white_space(char32_t c) {
    return (c >= 0x09 && c <= 0x0D) || c == ' ' || c == 0x85 || c == 0xA0 || c == 0x1680 ||
           (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F ||
           c == 0x205F || c == 0x3000;
}

// The defaults describe one invalid byte. `length` is the number of bytes to skip and is at least
// 1, also for invalid text.
struct Decoded {
    char32_t character = replacement;
    std::size_t length = 1;
    bool valid = false;
};

/// Decodes the first character of a text that is not empty. Several invalid bytes give a single "�"
/// if they could be the start of a character: for example, if "€" lacks the last of its three
/// bytes.
Decoded decode(std::string_view text) {
    const auto byte = [&](std::size_t i) { return static_cast<std::uint8_t>(text[i]); };
    const std::uint8_t first = byte(0);
    if (first < 0x80) return {first, 1, true};
    const std::size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin overlong encodings,
    // and bytes above 0xF4 would lead beyond U+10FFFF.
    if (first < 0xC2 || first > 0xF4) return {};
    // Keeps the bits of the first byte that belong to the character. For "€", the bytes E2 82 AC
    // give 0x2, then 0x82, then 0x20AC.
    char32_t character = first & (0xFF >> (length + 1));
    for (std::size_t i = 1; i < length; ++i) {
        if (i >= text.size()) return {replacement, i, false};
        // The limits of the second byte also exclude overlong encodings, surrogates and numbers
        // above U+10FFFF.
        const std::uint8_t lowest = i > 1           ? 0x80
                                    : first == 0xE0 ? 0xA0
                                    : first == 0xF0 ? 0x90
                                                    : 0x80;
        const std::uint8_t highest = i > 1           ? 0xBF
                                     : first == 0xED ? 0x9F
                                     : first == 0xF4 ? 0x8F
                                                     : 0xBF;
        if (byte(i) < lowest || byte(i) > highest) return {replacement, i, false};
        character = character << 6 | (byte(i) & 0x3F);
    }
    return {character, length, true};
}

/// Returns how many ASCII bytes a text begins with. Tests eight bytes at a time.
std::size_t ascii_prefix(std::string_view text) {
    std::size_t at = 0;
    for (std::uint64_t eight; at + 8 <= text.size(); at += 8) {
        // Copied, because the text may start at an address that is not aligned for a 64-bit read.
        std::memcpy(&eight, text.data() + at, 8);
        // Some byte has its highest bit set, so it isn't ASCII. The loop below finds out which
        // one.
        if (eight & 0x8080808080808080u) break;
    }
    while (at < text.size() && static_cast<std::uint8_t>(text[at]) < 0x80) ++at;
    return at;
}

}  // namespace

std::string_view trim(std::string_view text) {
    const auto is_visible = [](char c) { return c > ' ' && c < 0x7F; };
    // Most texts need no trimming. Bytes from 0x80 on fail this test and are decoded below, since
    // they may be part of a white space character.
    if (!text.empty() && is_visible(text.front()) && is_visible(text.back())) return text;
    while (!text.empty()) {
        const Decoded first = decode(text);
        if (!is_white_space(first.character)) break;
        text.remove_prefix(first.length);
    }
    return trim_end(text);
}

std::string_view trim_end(std::string_view text) {
    while (!text.empty()) {
        std::size_t start = text.size() - 1;
        while (start > 0 && (static_cast<std::uint8_t>(text[start]) & 0xC0) == 0x80) --start;
        const Decoded last = decode(text.substr(start));
        // The character must reach exactly to the end. In 20 80, the step back finds the space,
        // but its length of 1 leaves the stray byte over, so nothing is removed.
        if (start + last.length != text.size() || !is_white_space(last.character)) break;
        text.remove_suffix(last.length);
    }
    return text;
}

std::string ascii_upper(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), upper);
    return result;
}

std::string ascii_lower(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), lower);
    return result;
}

bool equal_ignoring_case(std::string_view a, std::string_view b) {
    return a.size() == b.size() && starts_ignoring_case(a, b);
}

bool starts_ignoring_case(std::string_view text, std::string_view start) {
    // The size must be tested first, because std::equal reads as many bytes of `text` as `start`
    // has.
    return text.size() >= start.size() &&
           std::equal(start.begin(), start.end(), text.begin(),
                      [](char a, char b) { return lower(a) == lower(b); });
}

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    for (;;) {
        const std::size_t end = text.find(separator);
        // Without another separator, `end` is `npos` and the piece is the whole rest. So "a,,b"
        // gives "a", "" and "b", and an empty text gives one empty piece.
        pieces.push_back(text.substr(0, end));
        if (end == text.npos) return pieces;
        text.remove_prefix(end + 1);
    }
}

std::string join(const std::vector<std::string>& pieces, std::string_view between) {
    std::string result;
    for (const std::string& piece : pieces) {
        // Compares addresses to recognize the first piece, so empty pieces get their separators
        // too.
        if (&piece != pieces.data()) result += between;
        result += piece;
    }
    return result;
}

std::string replace_all(std::string_view text, std::string_view what, std::string_view with) {
    // An empty `what` would be found at the start again and again, and the loop would never end.
    if (what.empty()) return std::string(text);
    std::string result;
    for (;;) {
        const std::size_t at = text.find(what);
        result += text.substr(0, at);
        if (at == text.npos) return result;
        result += with;
        // The search goes on behind the match and never sees inserted text, so replacing "a" by
        // "aa" ends.
        text.remove_prefix(at + what.size());
    }
}

bool valid_utf8(std::string_view text) {
    for (;;) {
        text.remove_prefix(ascii_prefix(text));
        if (text.empty()) return true;
        const Decoded next = decode(text);
        if (!next.valid) return false;
        text.remove_prefix(next.length);
    }
}

std::string_view start_of(std::string_view text, std::size_t most_bytes) {
    if (text.size() <= most_bytes) return text;
    // Whether a cut before this byte would split a character. "a€" cut to 3 bytes moves back from
    // 3 to 1 and gives "a".
    const auto continues = [&](std::size_t at) {
        return (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80;
    };
    while (most_bytes > 0 && continues(most_bytes)) --most_bytes;
    return text.substr(0, most_bytes);
}

std::string clean_utf8(std::string_view text) {
    if (valid_utf8(text)) return std::string(text);
    std::string result;
    for (std::size_t at = 0; at < text.size();) append_utf8(result, next_character(text, at));
    return result;
}

void append_utf8(std::string& out, char32_t character) {
    // Surrogates and numbers above U+10FFFF have no encoding in UTF-8. This includes the numbers
    // of syllables, which must be turned into letters first.
    if (character > 0x10FFFF || (character >= 0xD800 && character <= 0xDFFF)) {
        character = replacement;
    }
    const auto put = [&](char32_t byte) { out += static_cast<char>(byte); };
    // Writes six bits as a continuation byte. U+20AC becomes E2, then 82 with shift 6 and AC with
    // shift 0.
    const auto put_rest = [&](int shift) { put(0x80 | (character >> shift & 0x3F)); };
    if (character < 0x80) {
        put(character);
    } else if (character < 0x800) {
        put(0xC0 | character >> 6);
        put_rest(0);
    } else if (character < 0x10000) {
        put(0xE0 | character >> 12);
        put_rest(6);
        put_rest(0);
    } else {
        put(0xF0 | character >> 18);
        put_rest(12);
        put_rest(6);
        put_rest(0);
    }
}

char32_t next_character(std::string_view text, std::size_t& position) {
    // The position doesn't move at the end, so a loop must compare it with the size and not wait
    // for a special character.
    if (position >= text.size()) return replacement;
    const Decoded next = decode(text.substr(position));
    position += next.length;
    return next.character;
}

std::string message_of(std::string_view pattern, const std::vector<std::string>& values) {
    std::string result;
    for (const std::string& value : values) {
        // Searches only the rest of the pattern, so a "{}" inside a value stays as it is. Surplus
        // values are dropped, and surplus gaps remain: "{} of {}" with only "3" gives "3 of {}".
        const std::size_t gap = pattern.find("{}");
        if (gap == pattern.npos) break;
        result += pattern.substr(0, gap);
        result += value;
        pattern.remove_prefix(gap + 2);
    }
    return result += pattern;
}

}  // namespace quv
