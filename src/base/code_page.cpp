/*
 * Decodes text of a named code page to UTF-8 with ICU. Both public functions get their converter
 * from open(), so an unusable name counts as Windows-1252 in each.
 */
#include "base/code_page.h"

#include <unicode/ucnv.h>
#include <unicode/unistr.h>

#include <algorithm>

namespace quv {
namespace {

// Rejects code pages whose shortest character has more than one byte, such as UTF-16.
// "windows-1252" is returned even after an error, which ends the recursion.
icu::LocalUConverterPointer open(const std::string& code_page) {
    UErrorCode error = U_ZERO_ERROR;
    icu::LocalUConverterPointer converter(ucnv_open(code_page.c_str(), &error));
    const bool has_bytes = U_SUCCESS(error) && ucnv_getMinCharSize(converter.getAlias()) == 1;
    if (has_bytes || code_page == "windows-1252") return converter;
    return open("windows-1252");
}

}  // namespace

bool is_single_byte(const std::string& code_page) {
    return ucnv_getMaxCharSize(open(code_page).getAlias()) == 1;
}

std::string utf8_from(std::string_view text, const std::string& code_page) {
    constexpr std::size_t longest = 1 << 30;
    const icu::LocalUConverterPointer converter = open(code_page);
    std::string result;
    result.reserve(text.size() + text.size() / 8);
    // Converts line by line. Otherwise the first half of a damaged two-byte character could take
    // the line feed behind it for its second half.
    while (!text.empty()) {
        // Without a line feed, find() gives npos and the last byte counts instead. "ab\ncd" is cut
        // into "ab\n" and "cd". The limit keeps the length within the int32 that ICU takes.
        const std::size_t last = std::min({text.find('\n'), text.size() - 1, longest - 1});
        const std::string_view line = text.substr(0, last + 1);
        text.remove_prefix(line.size());
        const bool ascii = std::ranges::all_of(line, [](char c) { return (c & 0x80) == 0; });
        if (ascii) {
            result += line;
            continue;
        }
        UErrorCode error = U_ZERO_ERROR;
        icu::UnicodeString(line.data(), static_cast<std::int32_t>(line.size()),
                           converter.getAlias(), error)
            .toUTF8String(result);
    }
    return result;
}

}  // namespace quv
