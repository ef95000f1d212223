#include "base/numbers.h"

#include <array>
#include <charconv>
#include <cstring>

namespace quv {
namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

/// A value as sign, digits d1 d2 … dn and exponent: d1.d2…dn × 10^exponent.
struct Decimal {
    bool negative = false;
    int exponent = 0;
    int count = 0;
    std::array<char, 24> digits;
};

/// The shortest digits. std::to_chars gives them in its scientific form only: its
/// fixed form writes large values exactly, with digits that nobody needs.
template <class Float>
Decimal shortest_digits(Float value) {
    char text[40];
    const char* end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr;
    const char* at = text;
    Decimal result;
    result.negative = *at == '-';
    if (result.negative) ++at;
    for (; *at != 'e'; ++at) {
        if (*at != '.') result.digits[result.count++] = *at;
    }
    at += at[1] == '+' ? 2 : 1;
    std::from_chars(at, end, result.exponent);
    return result;
}

/// The digits in positional notation.
void append_positional(std::string& out, const Decimal& number) {
    const int whole_digits = number.exponent + 1;
    const char* digits = number.digits.data();
    if (number.negative) out += '-';
    if (whole_digits <= 0) {
        out += "0.";
        out.append(static_cast<std::size_t>(-whole_digits), '0');
        out.append(digits, number.count);
    } else if (whole_digits >= number.count) {
        out.append(digits, number.count);
        out.append(static_cast<std::size_t>(whole_digits - number.count), '0');
    } else {
        out.append(digits, whole_digits);
        out += '.';
        out.append(digits + whole_digits, number.count - whole_digits);
    }
}

/// Whole numbers are common in drawings and need no search for digits.
bool append_small_whole(std::string& out, double value) {
    constexpr double limit = 1e15;
    if (!(std::abs(value) < limit)) return false;
    const auto whole = static_cast<std::int64_t>(value);
    if (static_cast<double>(whole) != value || (whole == 0 && std::signbit(value))) return false;
    char text[24];
    out.append(text, std::to_chars(text, text + sizeof text, whole).ptr);
    return true;
}

const char* word_for(double value) {
    if (std::isnan(value)) return "nan";
    return value > 0 ? "inf" : "-inf";
}

}  // namespace

std::optional<double> parse_number(std::string_view text) {
    if (!text.empty() && text.front() == '+') {
        text.remove_prefix(1);
        if (!text.empty() && text.front() == '-') return std::nullopt;
    }
    // from_chars would take words such as "infinity".
    const std::size_t first = !text.empty() && text.front() == '-' ? 1 : 0;
    if (first >= text.size() || !(is_digit(text[first]) || text[first] == '.')) return std::nullopt;

    double value = 0;
    const char* end = text.data() + text.size();
    const auto [stopped, error] = std::from_chars(text.data(), end, value);
    if (stopped != end || !std::isfinite(value)) return std::nullopt;
    if (error == std::errc()) return value;
    // Out of range: too large is no number, too small is zero.
    const std::size_t exponent = text.find_first_of("eE");
    const bool tiny = exponent == text.npos ? text[first] == '.' || text[first] == '0'
                                            : text.substr(exponent + 1).starts_with('-');
    if (!tiny) return std::nullopt;
    return first == 1 ? -0.0 : 0.0;
}

void append_shortest(std::string& out, double value) {
    if (append_small_whole(out, value)) return;
    if (std::isfinite(value)) {
        append_positional(out, shortest_digits(value));
    } else {
        out += word_for(value);
    }
}

std::string format_shortest(double value) {
    std::string out;
    append_shortest(out, value);
    return out;
}

std::string format_shortest_single(float value) {
    if (!std::isfinite(value)) return word_for(value);
    std::string out;
    append_positional(out, shortest_digits(value));
    return out;
}

void append_json_number(std::string& out, double value) {
    if (append_small_whole(out, value)) {
        out += ".0";
        return;
    }
    if (!std::isfinite(value)) {
        out += "null";
        return;
    }
    const Decimal number = shortest_digits(value);
    if (number.exponent >= -5 && number.exponent < 16) {
        append_positional(out, number);
        if (number.exponent + 1 >= number.count) out += ".0";
        return;
    }
    if (number.negative) out += '-';
    out += number.digits[0];
    if (number.count > 1) {
        out += '.';
        out.append(number.digits.data() + 1, number.count - 1);
    }
    out += 'e';
    out += std::to_string(number.exponent);
}

std::string format_fixed_decimals(double value, unsigned decimals) {
    if (!std::isfinite(value)) return word_for(value);
    constexpr std::size_t longest_whole_part = 320;
    std::string text(longest_whole_part + decimals, '\0');
    const auto end = std::to_chars(text.data(), text.data() + text.size(), value,
                                   std::chars_format::fixed, static_cast<int>(decimals));
    text.resize(static_cast<std::size_t>(end.ptr - text.data()));
    if (text.front() == '-' && text.find_first_not_of("-0.") == text.npos) text.erase(0, 1);
    return text;
}

std::string fmt_thousands(std::uint64_t value) {
    std::string text = std::to_string(value);
    for (std::size_t at = text.size(); at > 3;) text.insert(at -= 3, 1, ',');
    return text;
}

}  // namespace quv
