/*
 * Cuts the groups of a file into records and decodes their values into numbers, colours,
 * transparency and text. A record copies no groups but looks into those of the file, so the file
 * must outlive it. Text passes through a loop that swaps numbered codes for characters and copies
 * the rest.
 */
#include "formats/dxf/record.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/numbers.h"

namespace quv::io_dxf {
namespace {

/// In newer files, a group with this code begins a second description of the same object. The codes
/// in it have other meanings, so the record ends before this group.
constexpr std::int32_t embedded_object = 101;

// With records at groups 0 and 5 and 9 groups in all, the first record gets groups 1 to 4 and the
// second 6 to 8. The set of codes must cover each group kept, since a search gives up at once if
// the bit is missing.
Groups groups_of(const DxfGroups& file, std::size_t index) {
    const std::size_t begin = file.records[index] + 1;
    const std::size_t end = index + 1 < file.records.size() ? file.records[index + 1] : file.count;
    std::uint64_t codes = 0;
    std::size_t last = begin;
    for (; last < end && file.groups[last].code != embedded_object; ++last) {
        codes |= Groups::bit_of(file.groups[last].code);
    }
    return Groups({file.groups.get() + begin, last - begin}, codes);
}

constexpr bool is_lead_surrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool is_trail_surrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }

std::optional<char32_t> one_numbered_character(std::string_view text, std::size_t position) {
    if (text.size() < position + 7 || text.substr(position, 3) != "\\U+") return {};
    unsigned number = 0;
    const char* digits = text.data() + position + 3;
    const auto [end, error] = std::from_chars(digits, digits + 4, number, 16);
    // Parsing stops at the first character that is no hex digit, so fewer than four digits make no
    // code.
    if (error != std::errc{} || end != digits + 4) return {};
    return static_cast<char32_t>(number);
}

}  // namespace

std::optional<double> read_number(std::string_view value) { return parse_number(trim(value)); }

std::optional<Color> read_true_color(std::string_view value) {
    const std::optional<std::uint32_t> word = read_integer<std::uint32_t>(value);
    if (!word) return {};
    // 0x00FF8000 gives red 255, green 128 and blue 0. The highest byte is ignored.
    const auto part = [&](unsigned shift) { return static_cast<std::uint8_t>(*word >> shift); };
    return Color::rgb(part(16), part(8), part(0));
}

bool means_color_7(const Groups& record) {
    const auto color = read_true_color(record.value(420));
    // The colour number of a layer is negative while the layer is off, hence the absolute value.
    return std::abs(record.integer(62)) == 7 &&
           (color == Color::rgb(255, 255, 255) || color == Color::rgb(0, 0, 0));
}

std::optional<double> read_transparency(std::string_view value) {
    // The highest byte says where the transparency comes from: 2 stands for the object itself. The
    // lowest byte is the opacity.
    constexpr std::uint32_t own = 2;
    const std::uint32_t word = read_integer<std::uint32_t>(value).value_or(0);
    if (word >> 24 != own) return {};
    // An opacity of 127 gives 50 percent. An opacity of 0 would give 100 but is held at 90.
    return std::min(std::round(100 - (word & 255) / 2.55), 90.0);
}

// Characters above U+FFFF take two codes: \U+D83D\U+DE00 gives U+1F600 and moves `position` by 14.
// Half a pair gives U+FFFD and moves it by 7, so whatever follows is still read on its own.
std::optional<char32_t> numbered_character(std::string_view text, std::size_t& position) {
    const std::optional<char32_t> first = one_numbered_character(text, position);
    if (!first) return {};
    position += 7;
    if (is_trail_surrogate(*first)) return U'\uFFFD';
    if (!is_lead_surrogate(*first)) return first;
    const std::optional<char32_t> second = one_numbered_character(text, position);
    if (!second || !is_trail_surrogate(*second)) return U'\uFFFD';
    position += 7;
    return 0x10000 + ((*first - 0xD800) << 10) + (*second - 0xDC00);
}

std::string read_text(std::string_view value) {
    std::string text;
    std::size_t position = 0;
    while (position < value.size()) {
        if (const std::optional<char32_t> character = numbered_character(value, position)) {
            append_utf8(text, *character);
            continue;
        }
        // The search starts one character further on, so a backslash that begins no code is copied
        // as text. Otherwise the loop would stand still there.
        const std::size_t next = std::min(value.find('\\', position + 1), value.size());
        text += value.substr(position, next - position);
        position = next;
    }
    return text;
}

// Trims before decoding, so a blank written as a code stays.
std::string Groups::name(std::int32_t code) const { return read_text(trim(value(code))); }

Record::Record(const DxfGroups& file, std::size_t index)
    : Groups(groups_of(file, index)),
      file_(&file),
      index_(index),
      name_(trim(file.groups[file.records[index]].value())) {}

}  // namespace quv::io_dxf
