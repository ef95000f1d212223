/*
 * Reads JSON text in one pass from front to back, either skipping over values or building them.
 * `open` enters an object or a list, and `more` is asked after each entry; whichever of them
 * returns false at the closing bracket has already passed it. The first failure is kept and moves
 * the position to the end of the text, so that running loops stop by themselves and callers can
 * test `ok` late. Strings and numbers are checked while they are skipped, and the functions that
 * decode them rely on that check.
 */
#include "base/json_cursor.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

/// Whether one of eight bytes of a JSON string needs a closer look: a quote, a backslash, a control
/// character or a part of a character beyond ASCII. Testing all eight at once is much faster.
bool holds_special_byte(std::uint64_t bytes) {
    constexpr std::uint64_t ones = 0x0101010101010101;
    constexpr std::uint64_t highs = 0x8080808080808080;
    // A byte that equals the quote becomes 0 here, and subtracting 1 then sets its highest bit. In
    // the same way, subtracting 0x20 sets this bit for control characters. A borrow can spoil the
    // next byte, but it starts only at a byte that is special itself, so the answer for all eight
    // together stays right. It doesn't tell which byte it was.
    const std::uint64_t quote = bytes ^ ones * '"';
    const std::uint64_t backslash = bytes ^ ones * '\\';
    return ((bytes | (quote - ones) | (backslash - ones) | (bytes - ones * 0x20)) & highs) != 0;
}

std::optional<unsigned> four_hex_digits(std::string_view text, std::size_t position) {
    if (position + 4 > text.size()) return std::nullopt;
    unsigned value = 0;
    const char* const end = text.data() + position + 4;
    const auto [stop, error] = std::from_chars(text.data() + position, end, value, 16);
    // Fewer than four digits are an error, too: "12g4" stops at the "g", before `end`.
    if (stop != end || error != std::errc{}) return std::nullopt;
    return value;
}

// The two strings belong together by index: "n" is at 5 in the first, and the line feed is at 5 in
// the second. A new escape must be added to both at the same place.
constexpr std::string_view escapes = "\"\\/bfnrt", escape_meanings = "\"\\/\b\f\n\r\t";

/// Reads the hexadecimal digits of an escape whose "\u" has been passed. The digits were checked
/// before. Characters beyond U+FFFF are written as two escapes: "\ud83d\ude00" is U+1F600. One half
/// alone is no character, and `append_utf8` replaces it by U+FFFD.
char32_t numbered_character(std::string_view text, std::size_t& position) {
    const unsigned high = *four_hex_digits(text, position);
    position += 4;
    if (high < 0xD800 || high > 0xDBFF || text.substr(position, 2) != "\\u") return high;
    const unsigned low = *four_hex_digits(text, position + 2);
    if (low < 0xDC00 || low > 0xDFFF) return high;
    position += 6;
    return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}

}  // namespace

// Returns true only if there is an entry to read. For "[]" it passes both brackets, restores the
// depth and returns false, so `more` must not be called after that.
bool JsonCursor::open(char bracket) {
    if (ahead() != bracket) {
        expected(bracket == '{' ? "expected an object" : "expected a list");
        return false;
    }
    if (depth_ >= depth_limit) {
        fail("nested too deeply");
        return false;
    }
    ++depth_;
    ++position_;
    const char closing = bracket == '{' ? '}' : ']';
    if (ahead() != closing) return ok();
    ++position_;
    --depth_;
    return false;
}

// A comma only promises another entry. In "[1,]" this returns true, and reading the next value
// then fails at the bracket.
bool JsonCursor::more(char closing_bracket) {
    const char next = ahead();
    if (next == ',') {
        ++position_;
        return true;
    }
    if (next != closing_bracket) {
        expected(closing_bracket == '}' ? "expected ',' or '}'" : "expected ',' or ']'");
        return false;
    }
    ++position_;
    --depth_;
    return false;
}

// Passes the key and its colon, so that the value comes next. The result may point into the text
// or into `unescaped`, and holds only until `unescaped` is used again. An empty result can be an
// empty key or a failure; `ok` tells which.
std::string_view JsonCursor::key(std::string& unescaped) {
    if (ahead() != '"') {
        expected("expected a key");
        return {};
    }
    const std::size_t start = position_;
    if (!skip_string()) return {};
    const std::string_view raw = text_.substr(start, position_ - start);
    if (ahead() != ':') {
        expected("expected ':'");
        return {};
    }
    ++position_;
    return json_string_content(raw, unescaped);
}

std::string_view JsonCursor::skip() {
    const char first = ahead();
    // Taken after `ahead`, which moves the position to the first character of the value.
    const std::size_t start = position_;
    std::string name;
    switch (first) {
        case '{':
            for (bool another = open('{'); another; another = more('}')) {
                key(name);
                skip();
            }
            break;
        case '[':
            for (bool another = open('['); another; another = more(']')) skip();
            break;
        case '"':
            skip_string();
            break;
        case 't':
            skip_word("true");
            break;
        case 'f':
            skip_word("false");
            break;
        case 'n':
            skip_word("null");
            break;
        default:
            skip_number();
    }
    // No value has an empty text, since even an empty string has its quotes. So an empty result
    // always means a failure.
    return ok() ? text_.substr(start, position_ - start) : std::string_view{};
}

// After a failure, this returns null or a container with what was read so far, so callers must
// check `ok` before they use the result.
Json JsonCursor::value() {
    std::string buffer;
    switch (ahead()) {
        case '{': {
            Json::object_t object;
            for (bool another = open('{'); another; another = more('}')) {
                // A statement of its own, because the key must be read before the value, and the
                // order in which arguments are evaluated isn't fixed.
                std::string name(key(buffer));
                object.insert_or_assign(std::move(name), value());
            }
            return Json(std::move(object));
        }
        case '[': {
            Json::array_t list;
            for (bool another = open('['); another; another = more(']')) list.push_back(value());
            return Json(std::move(list));
        }
        default:
            break;
    }
    const std::string_view raw = skip();
    if (raw.empty()) return nullptr;
    switch (raw.front()) {
        case '"':
            return std::string(json_string_content(raw, buffer));
        case 't':
            return true;
        case 'f':
            return false;
        case 'n':
            return nullptr;
        default:
            break;
    }
    // "7" becomes an unsigned integer and "-7" a signed one. Whole numbers that `parse_whole`
    // can't return go on to the end and become floating-point numbers.
    if (raw.find_first_of(".eE") == raw.npos) {
        if (raw.front() != '-') {
            if (const auto whole = parse_whole<std::uint64_t>(raw)) return *whole;
        } else if (const auto negative = parse_whole<std::int64_t>(raw);
                   negative.value_or(0) != 0) {
            return *negative;  // "-0" becomes a floating-point number, which keeps the sign
        }
    }
    return json_number_content(raw);
}

void JsonCursor::end() {
    // The position is tested as well, since a zero byte within the text would otherwise pass for
    // its end.
    if (ahead() != '\0' || position_ < text_.size()) fail("unexpected characters after the end");
}

void JsonCursor::fail_at(std::size_t position, std::string_view reason) {
    // Once the position is at the end, the outer levels fail, too. Their reasons must not replace
    // the first one.
    if (!ok()) return;
    reason_ = reason;
    fault_position_ = position;
    position_ = text_.size();
}

void JsonCursor::expected(std::string_view what) {
    fail(position_ >= text_.size() ? "the file is cut off" : what);
}

JsonError JsonCursor::fault() const {
    const std::string_view before = text_.substr(0, fault_position_);
    const std::size_t line_end = before.rfind('\n');
    JsonError error;
    error.line = 1 + std::count(before.begin(), before.end(), '\n');
    error.column = line_end == before.npos ? before.size() + 1 : before.size() - line_end;
    error.reason = reason_;
    return error;
}

// Starts at the opening quote and ends behind the closing one. Plain bytes are passed eight at a
// time; the steps below handle a block with a special byte, and the last few bytes, one character
// at a time.
bool JsonCursor::skip_string() {
    std::size_t at = position_ + 1;
    while (true) {
        while (at + 8 <= text_.size()) {
            std::uint64_t bytes;
            std::memcpy(&bytes, text_.data() + at, 8);
            if (holds_special_byte(bytes)) break;
            at += 8;
        }
        if (at >= text_.size()) {
            fail_at(text_.size(), "the file is cut off");
            return false;
        }
        const auto byte = static_cast<unsigned char>(text_[at]);
        if (byte == '"') break;
        if (byte < 0x20) {
            fail_at(at, "control character in a string");
            return false;
        }
        if (byte == '\\') {
            if (!skip_escape(at)) return false;
        } else if (byte < 0x80) {
            ++at;
        } else {
            const std::size_t start = at;
            next_character(text_, at);
            // Checks just the bytes that `next_character` has passed, so the failure can point at
            // the start of the broken character.
            if (!valid_utf8(text_.substr(start, at - start))) {
                fail_at(start, "invalid UTF-8");
                return false;
            }
        }
    }
    position_ = at + 1;
    return true;
}

// Moves `at` behind the escape. A backslash at the very end counts as kind '\0', which isn't in
// `escapes` and so is invalid. Halves of a character pair are accepted here; `numbered_character`
// deals with them.
bool JsonCursor::skip_escape(std::size_t& at) {
    const char kind = at + 1 < text_.size() ? text_[at + 1] : '\0';
    const bool by_number = kind == 'u';
    if (by_number ? four_hex_digits(text_, at + 2).has_value()
                  : escapes.find(kind) != escapes.npos) {
        at += by_number ? 6 : 2;
        return true;
    }
    fail_at(at + (by_number ? 2 : 1), "invalid escape");
    return false;
}

void JsonCursor::skip_number() {
    const std::size_t start = position_;
    const auto take = [&](char c) {
        if (position_ >= text_.size() || text_[position_] != c) return false;
        ++position_;
        return true;
    };
    const auto digits = [&] {
        const std::size_t first = position_;
        while (position_ < text_.size() && is_digit(text_[position_])) ++position_;
        return position_ - first;
    };

    const bool negative = take('-');
    // A leading zero is the whole integer part. "012" ends after the 0, and whatever reads on
    // rejects the "1".
    const std::size_t whole = take('0') ? 1 : digits();
    if (whole == 0) {
        expected(negative ? "invalid number" : "expected a value");
        return;
    }
    // If this fails, the position is at the end of the text, so the steps for the exponent find
    // nothing to take.
    if (take('.') && digits() == 0) fail("invalid number");
    const bool has_exponent = take('e') || take('E');
    if (has_exponent) {
        if (!take('+')) take('-');
        if (digits() == 0) fail("invalid number");
    }
    // Only a number with an exponent or with hundreds of digits can be too large for a double.
    if (ok() && (has_exponent || whole > 300) &&
        !std::isfinite(json_number_content(text_.substr(start, position_ - start)))) {
        fail_at(start, "number out of range");
    }
}

void JsonCursor::skip_word(std::string_view word) {
    if (text_.substr(position_, word.size()) != word) {
        // If the text ends within the word, as in "tr", moving to the end makes `expected` report
        // that the file is cut off.
        if (word.starts_with(text_.substr(position_))) position_ = text_.size();
        expected("expected a value");
        return;
    }
    position_ += word.size();
}

// `raw` must be a string that `skip_string` has accepted, with its quotes. Without a backslash,
// the result points into `raw` and nothing is copied; otherwise it points into `unescaped`. Both
// must outlive the result.
std::string_view json_string_content(std::string_view raw, std::string& unescaped) {
    const std::string_view content = raw.substr(1, raw.size() - 2);
    std::size_t backslash = content.find('\\');
    if (backslash == content.npos) return content;

    unescaped.clear();
    std::size_t done = 0;
    // The search goes on behind the whole escape, so the second half of an escaped backslash
    // doesn't start a new one. `numbered_character` moves `done` past the digits it reads.
    for (; backslash != content.npos; backslash = content.find('\\', done)) {
        unescaped.append(content, done, backslash - done);
        const char kind = content[backslash + 1];
        done = backslash + 2;
        if (kind == 'u') {
            append_utf8(unescaped, numbered_character(content, done));
        } else {
            unescaped += escape_meanings[escapes.find(kind)];
        }
    }
    unescaped.append(content, done);
    return unescaped;
}

double json_number_content(std::string_view raw) {
    double value = 0;
    const auto [stop, error] = std::from_chars(raw.data(), raw.data() + raw.size(), value);
    // `from_chars` reports both directions with the same error and leaves `value` unchanged.
    // "1e-999" gives 0, while "1e999" gives infinity, which `skip_number` rejects.
    if (error != std::errc::result_out_of_range) return value;
    // The number is out of range: too close to zero, which counts as 0, or too large.
    return parse_number(raw) ? 0.0 : HUGE_VAL;
}

}  // namespace quv
