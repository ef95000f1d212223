#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

constexpr int deepest = 128;

/// Reads one value after the other; the first fault ends it by an exception that
/// stays in this file.
class Parser {
  public:
    explicit Parser(std::string_view text) : text_(text) {}

    struct Fault {
        std::size_t position;
        const char* reason;
    };

    Json whole_text() {
        Json value = next_value(0);
        skip_blanks();
        if (at_ < text_.size()) fail("unexpected characters after the end");
        return value;
    }

  private:
    [[noreturn]] void fail(const char* reason) const { throw Fault{at_, reason}; }

    char peek() const { return at_ < text_.size() ? text_[at_] : '\0'; }
    void skip_blanks() { at_ = std::min(text_.find_first_not_of(" \t\n\r", at_), text_.size()); }
    bool take(char c) {
        if (at_ >= text_.size() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    bool take(std::string_view word) {
        if (!text_.substr(at_).starts_with(word)) return false;
        at_ += word.size();
        return true;
    }

    Json next_value(int depth) {
        skip_blanks();
        if (at_ == text_.size()) fail("unexpected end");
        switch (text_[at_]) {
            case '{':
                return object(depth);
            case '[':
                return array(depth);
            case '"':
                return string();
            case 't':
                if (take("true")) return true;
                break;
            case 'f':
                if (take("false")) return false;
                break;
            case 'n':
                if (take("null")) return nullptr;
                break;
            default:
                if (peek() == '-' || is_digit()) return number();
        }
        fail("expected a value");
    }

    Json object(int depth) {
        enter(depth);
        JsonMap members;
        skip_blanks();
        if (!take('}')) {
            do {
                skip_blanks();
                if (peek() != '"') fail(at_ == text_.size() ? "unexpected end" : "expected a key");
                std::string key = string();
                skip_blanks();
                if (!take(':')) fail("expected ':'");
                members.insert_or_assign(std::move(key), next_value(depth + 1));
                skip_blanks();
            } while (take(','));
            if (!take('}')) fail(at_ == text_.size() ? "unexpected end" : "expected ',' or '}'");
        }
        return members;
    }

    Json array(int depth) {
        enter(depth);
        Json::array_t items;
        skip_blanks();
        if (!take(']')) {
            do {
                items.push_back(next_value(depth + 1));
                skip_blanks();
            } while (take(','));
            if (!take(']')) fail(at_ == text_.size() ? "unexpected end" : "expected ',' or ']'");
        }
        return items;
    }

    void enter(int depth) {
        if (depth >= deepest) fail("nested too deeply");
        ++at_;
    }

    bool is_digit() const { return peek() >= '0' && peek() <= '9'; }
    void digits() {
        if (!is_digit()) fail("invalid number");
        while (is_digit()) ++at_;
    }

    Json number() {
        const std::size_t start = at_;
        const bool negative = take('-');
        if (!take('0')) digits();
        bool whole = true;
        if (take('.')) {
            digits();
            whole = false;
        }
        if (take('e') || take('E')) {
            if (!take('+')) take('-');
            digits();
            whole = false;
        }
        const char* first = text_.data() + start;
        const char* end = text_.data() + at_;
        if (whole && !negative) {
            std::uint64_t value = 0;
            if (std::from_chars(first, end, value).ec == std::errc()) return value;
        } else if (whole) {
            std::int64_t value = 0;
            // "-0" keeps its sign only as a floating number.
            if (std::from_chars(first, end, value).ec == std::errc() && value != 0) return value;
        }
        const std::optional<double> value = parse_number(std::string_view(first, end));
        if (!value) {
            at_ = start;
            fail("number out of range");
        }
        return *value;
    }

    std::string string() {
        ++at_;
        std::string result;
        for (;;) {
            const std::size_t start = at_;
            while (at_ < text_.size() && text_[at_] != '"' && text_[at_] != '\\' &&
                   static_cast<unsigned char>(text_[at_]) >= 0x20) {
                ++at_;
            }
            result += text_.substr(start, at_ - start);
            if (take('"')) break;
            if (at_ == text_.size()) fail("unexpected end");
            if (!take('\\')) fail("control character in a string");
            escape(result);
        }
        return valid_utf8(result) ? result : clean_utf8(result);
    }

    void escape(std::string& out) {
        constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
        if (take('u')) {
            append_utf8(out, escaped_character());
        } else if (const std::size_t i = letters.find(peek()); i != letters.npos) {
            out += meanings[i];
            ++at_;
        } else {
            fail("invalid escape");
        }
    }

    /// Behind "\u": four digits, or two such groups for a character beyond U+FFFF.
    /// Half a pair becomes U+FFFD.
    char32_t escaped_character() {
        const char32_t high = four_hex_digits();
        const std::size_t behind = at_;
        if (high < 0xD800 || high > 0xDBFF || !take("\\u")) return high;
        const char32_t low = four_hex_digits();
        if (low >= 0xDC00 && low <= 0xDFFF)
            return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
        at_ = behind;
        return high;
    }

    char32_t four_hex_digits() {
        unsigned value = 0;
        const std::string_view digits = text_.substr(at_, 4);
        const char* end = digits.data() + digits.size();
        if (digits.size() < 4 || std::from_chars(digits.data(), end, value, 16).ptr != end) {
            fail("invalid escape");
        }
        at_ += 4;
        return value;
    }

    std::string_view text_;
    std::size_t at_ = 0;
};

JsonError describe(std::string_view text, const Parser::Fault& fault) {
    const std::string_view before = text.substr(0, fault.position);
    const std::size_t line_start = before.rfind('\n') + 1;  // 0 without a line feed
    return {static_cast<std::size_t>(std::count(before.begin(), before.end(), '\n')) + 1,
            before.size() - line_start + 1, fault.reason};
}

}  // namespace

Json json_parse(std::string_view text, JsonError* error) {
    try {
        return Parser(text).whole_text();
    } catch (const Parser::Fault& fault) {
        if (error) *error = describe(text, fault);
        return nullptr;
    }
}

}  // namespace quv
