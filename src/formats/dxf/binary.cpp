#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "base/numbers.h"
#include "formats/dxf/groups.h"

// Converts binary DXF files to text files.
namespace quv::io_dxf {
namespace {

constexpr std::string_view sentinel("AutoCAD Binary DXF\r\n\x1a\0", 22);

enum class ValueKind { Text, Chunk, Double, Int16, Int32, Int64, Byte };

struct CodeRange {
    std::int32_t first, last;
    ValueKind kind;
};
/// The kinds of values by the codes of their groups. The values of all other codes are texts.
constexpr std::array code_ranges{
    CodeRange{10, 59, ValueKind::Double},     CodeRange{60, 79, ValueKind::Int16},
    CodeRange{90, 99, ValueKind::Int32},      CodeRange{110, 149, ValueKind::Double},
    CodeRange{160, 169, ValueKind::Int64},    CodeRange{170, 179, ValueKind::Int16},
    CodeRange{210, 239, ValueKind::Double},   CodeRange{270, 289, ValueKind::Int16},
    CodeRange{290, 299, ValueKind::Byte},     CodeRange{310, 319, ValueKind::Chunk},
    CodeRange{370, 389, ValueKind::Int16},    CodeRange{400, 409, ValueKind::Int16},
    CodeRange{420, 429, ValueKind::Int32},    CodeRange{440, 459, ValueKind::Int32},
    CodeRange{460, 469, ValueKind::Double},   CodeRange{1004, 1004, ValueKind::Chunk},
    CodeRange{1010, 1059, ValueKind::Double}, CodeRange{1060, 1070, ValueKind::Int16},
    CodeRange{1071, 1071, ValueKind::Int32},
};

ValueKind value_kind(std::int32_t code) {
    for (const CodeRange& range : code_ranges) {
        if (code >= range.first && code <= range.last) return range.kind;
    }
    return ValueKind::Text;
}

/// Reads little-endian values one after another. An attempt to read past the end sets `broken`, and
/// values that are read from then on are meaningless.
class ByteReader {
  public:
    explicit ByteReader(std::string_view bytes) : rest_(bytes) {}

    bool done() const { return broken || rest_.empty(); }

    std::string_view take(std::size_t count) {
        if (count > rest_.size()) {
            broken = true;
            return {};
        }
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(count);
        return taken;
    }

    template <class Number>
    Number number() {
        static_assert(std::endian::native == std::endian::little);
        Number value{};
        const std::string_view bytes = take(sizeof value);
        if (!broken) std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }

    std::string_view text() {
        const std::string_view found = take(std::min(rest_.find('\0'), rest_.size()));
        take(1);
        return found;
    }

    bool broken = false;

  private:
    std::string_view rest_;
};

void append_hex(std::string& out, std::string_view bytes) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        out += digits[byte >> 4];
        out += digits[byte & 15];
    }
}

/// Appends a text as part of one line. Line feeds in the text become blanks, since they would shift
/// all lines below.
void append_line(std::string& out, std::string_view text) {
    const std::size_t start = out.size();
    out += text;
    std::replace(out.begin() + static_cast<std::ptrdiff_t>(start), out.end(), '\n', ' ');
}

template <class Integer>
void append_whole(std::string& out, Integer value) {
    out += std::to_string(value);
}

void append_value(std::string& out, ValueKind kind, ByteReader& reader) {
    switch (kind) {
        case ValueKind::Text:
            return append_line(out, reader.text());
        case ValueKind::Chunk:
            return append_hex(out, reader.take(reader.number<std::uint8_t>()));
        case ValueKind::Double:
            // This writes large numbers with an exponent. Without one, 1e300 has 301 digits, and a
            // damaged file may be full of such numbers.
            return append_json_number(out, reader.number<double>());
        case ValueKind::Int16:
            return append_whole(out, reader.number<std::int16_t>());
        case ValueKind::Int32:
            return append_whole(out, reader.number<std::int32_t>());
        case ValueKind::Int64:
            return append_whole(out, reader.number<std::int64_t>());
        case ValueKind::Byte:
            return append_whole(out, reader.number<std::uint8_t>());
    }
}

}  // namespace

bool is_binary(std::string_view bytes) { return bytes.starts_with(sentinel); }

Result<std::string> binary_to_text(std::string_view bytes) {
    // In old files the code of a group takes one byte, or three if the first one is 255. In newer
    // files every code takes two bytes. The first group is 0/SECTION, so the second byte behind the
    // sentinel is 0 only in newer files.
    const bool wide_codes = bytes.size() > 23 && bytes[23] == '\0';
    ByteReader reader(bytes.substr(sentinel.size()));
    std::string text;
    text.reserve(bytes.size() * 2);
    while (!reader.done()) {
        std::int32_t code =
            wide_codes ? reader.number<std::int16_t>() : reader.number<std::uint8_t>();
        if (!wide_codes && code == 255) code = reader.number<std::int16_t>();
        text += std::to_string(code) + '\n';
        const std::size_t value = text.size();
        append_value(text, value_kind(code), reader);
        if (reader.broken) return Failure{"This binary DXF file is damaged."};
        const bool end_mark = code == 0 && std::string_view(text).substr(value) == "EOF";
        text += '\n';
        if (end_mark) break;
    }
    return text;
}

}  // namespace quv::io_dxf
