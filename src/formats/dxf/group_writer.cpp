#include "base/numbers.h"
#include "base/text.h"
#include "formats/dxf/record.h"
#include "formats/dxf/write.h"

// Writes texts and numbers of an exported DXF file.
namespace quv::io_dxf {
namespace {

void append_numbered(std::string& out, char32_t character) {
    if (character > 0xFFFF) {
        append_numbered(out, 0xD7C0 + (character >> 10));
        character = 0xDC00 + (character & 0x3FF);
    }
    constexpr std::string_view digits = "0123456789ABCDEF";
    out += "\\U+";
    for (int shift = 12; shift >= 0; shift -= 4) out += digits[character >> shift & 15];
}

/// Whether a Latin-1 character behind the last byte of `out` would look like the second byte of a
/// UTF-8 character. Programs that read the file would take both bytes for one character.
bool continues(const std::string& out, char32_t character) {
    return character < 0xC0 && !out.empty() && static_cast<unsigned char>(out.back()) >= 0xC0;
}

void append_character(std::string& out, char32_t character) {
    if (character < ' ' || character == 0x7F) {
        // Control characters become blanks. A line feed inside a value would shift all lines below.
        out += ' ';
    } else if (character < 0x80) {
        out += static_cast<char>(character);
    } else if (character < 0xA0 || character > 0xFF || continues(out, character)) {
        append_numbered(out, character);
    } else {
        out += static_cast<char>(character);
    }
}

bool is_plain(char c) { return c >= ' ' && c < 0x7F && c != '\\'; }

}  // namespace

void GroupWriter::append(std::string_view text) {
    std::size_t at = 0;
    while (at < text.size()) {
        const std::size_t start = at;
        while (at < text.size() && is_plain(text[at])) ++at;
        out += text.substr(start, at - start);
        if (at == text.size()) return;
        std::size_t behind = at;
        // The user has typed a text such as \U+00D8. Its backslash is written as a code, or the
        // text would be read as "Ø".
        if (numbered_character(text, behind)) {
            append_numbered(out, '\\');
            ++at;
        } else {
            append_character(out, next_character(text, at));
        }
    }
}

void GroupWriter::append(double number) { append_shortest(out, number); }

}  // namespace quv::io_dxf
