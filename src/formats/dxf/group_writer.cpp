#include "base/numbers.h"
#include "base/text.h"
#include "formats/dxf/record.h"
#include "formats/dxf/write.h"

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

/// Whether a byte would continue the one before it as UTF-8 does: readers, ours
/// among them, would then take both for one character.
bool continues(const std::string& out, char32_t character) {
    return character < 0xC0 && !out.empty() && static_cast<unsigned char>(out.back()) >= 0xC0;
}

void append_character(std::string& out, char32_t character) {
    if (character < ' ' || character == 0x7F) {
        out += ' ';  // a line end inside a value would shift all that follows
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
        if (numbered_character(text, behind)) {  // the user's own backslash
            append_numbered(out, '\\');
            ++at;
        } else {
            append_character(out, next_character(text, at));
        }
    }
}

void GroupWriter::append(double number) { append_shortest(out, number); }

}  // namespace quv::io_dxf
