#include "base/numbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>

#include "base/text.h"

namespace quv {
namespace {

/// A decimal number as sign, digits and exponent: 1230 has the digits "123" and the exponent 3,
/// since it is 1.23 × 10^3.
struct Decimal {
    bool negative = false;
    int exponent = 0;
    int count = 0;
    std::array<char, 24> digits;
};

/// Returns the fewest digits that read back to the same value. std::to_chars gives them in
/// scientific form only: in fixed form it writes 1e23 as 99999999999999991611392.
template <class Float>
Decimal shortest_digits(Float value) {
    char text[40];
    const char* end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr;
    Decimal result;
    result.negative = text[0] == '-';
    const char* first = text + result.negative;
    const char* mark = end - 4;  // the exponent, such as "e+07" or "e-300"
    if (*mark != 'e') --mark;
    for (const char* digit = mark + 2; digit < end; ++digit) {
        result.exponent = result.exponent * 10 + (*digit - '0');
    }
    if (mark[1] == '-') result.exponent = -result.exponent;
    result.digits[0] = first[0];
    result.count = 1;
    if (mark > first + 1) {
        result.count = static_cast<int>(mark - first) - 1;
        std::memcpy(&result.digits[1], first + 2, static_cast<std::size_t>(result.count - 1));
    }
    return result;
}

/// Rounds a number to its first `kept` digits. Halves round away from zero.
void round_digits(Decimal& number, int kept) {
    if (kept >= number.count) return;
    bool up = kept >= 0 && number.digits[kept] >= '5';
    number.count = std::max(kept, 0);
    while (up && number.count > 0) {
        char& last = number.digits[number.count - 1];
        up = last == '9';
        if (up) {
            --number.count;
        } else {
            ++last;
        }
    }
    if (number.count > 0) return;
    number.count = 1;
    number.digits[0] = up ? '1' : '0';
    number.exponent = up ? number.exponent + 1 : 0;
}

/// Removes the rounding error of a calculation: 102.675 − 100 gives 2.674999999999997, where the
/// user expects 2.675. Rounds to multiples of 1 / `parts`; numbers from a million on stay as they
/// are.
double without_noise(double value, double parts = 1e9) {
    return std::abs(value) < 1e6 ? std::round(value * parts) / parts : value;
}

/// Appends a number without an exponent, such as "1230" or "0.00012".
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
        char text[sizeof number.digits + 1];
        std::memcpy(text, digits, sizeof number.digits);
        std::memmove(text + whole_digits + 1, digits + whole_digits, number.count - whole_digits);
        text[whole_digits] = '.';
        out.append(text, number.count + 1);
    }
}

/// Appends a number that has at most three decimals. Returns false for all other numbers.
/// `whole_end` is appended to whole numbers.
///
/// Most numbers of a drawing have few decimals, and for them this function is faster than
/// `shortest_digits`. Both functions give the same digits, because only one decimal number of up to
/// 15 digits reads back to a given value.
bool append_simple(std::string& out, double value, std::string_view whole_end) {
    constexpr double limit = 1e15;
    const double magnitude = std::abs(value);
    if (!(magnitude * 1000 < limit)) return false;
    const auto thousandths = static_cast<std::uint64_t>(magnitude * 1000 + 0.5);
    if (static_cast<double>(thousandths) / 1000 != magnitude) return false;

    char text[32] = "-";
    char* end = std::to_chars(text + 1, text + sizeof text, thousandths / 1000).ptr;
    if (const auto rest = static_cast<unsigned>(thousandths % 1000)) {
        *end++ = '.';
        *end++ = static_cast<char>('0' + rest / 100);
        *end++ = static_cast<char>('0' + rest / 10 % 10);
        *end++ = static_cast<char>('0' + rest % 10);
        while (end[-1] == '0') --end;
        whole_end = {};
    }
    out.append(std::signbit(value) ? text : text + 1, end);
    out += whole_end;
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
    // The number must begin with a digit or a point: std::from_chars would accept "infinity", too.
    const std::size_t first = !text.empty() && text.front() == '-' ? 1 : 0;
    if (first >= text.size() || !(is_digit(text[first]) || text[first] == '.')) return std::nullopt;

    double value = 0;
    const char* end = text.data() + text.size();
    const auto [stopped, error] = std::from_chars(text.data(), end, value);
    if (stopped != end || !std::isfinite(value)) return std::nullopt;
    if (error == std::errc()) return value;
    // The number is out of range. One that is too close to zero counts as 0, a too large one is
    // refused.
    const std::size_t exponent = text.find_first_of("eE");
    const bool tiny = exponent == text.npos ? text[first] == '.' || text[first] == '0'
                                            : text.substr(exponent + 1).starts_with('-');
    if (!tiny) return std::nullopt;
    return first == 1 ? -0.0 : 0.0;
}

void append_shortest(std::string& out, double value) {
    if (append_simple(out, value, "")) return;
    if (std::isfinite(value)) {
        append_positional(out, shortest_digits(value));
    } else {
        out += word_for(value);
    }
}

std::string format_readable(double value) {
    const double rounded = without_noise(value);
    return format_shortest(rounded != 0 ? rounded : value);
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
    if (append_simple(out, value, ".0")) return;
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
    // Survey coordinates such as 32,450,000 are so large that the difference of two of them is
    // wrong by some billionths. If fewer than six decimals are wanted, the value is therefore first
    // rounded to seven decimals, which removes this error, and then to the wanted number of
    // decimals.
    const double parts = decimals < 6 ? 1e7 : 1e9;
    Decimal number = shortest_digits(decimals < 9 ? without_noise(value, parts) : value);
    round_digits(number, number.exponent + 1 + static_cast<int>(decimals));
    if (number.digits[0] == '0') number.negative = false;
    std::string text;
    append_positional(text, number);
    if (decimals == 0) return text;
    std::size_t point = text.find('.');
    if (point == text.npos) {
        point = text.size();
        text += '.';
    }
    text.resize(point + 1 + decimals, '0');
    return text;
}

std::string fmt_thousands(std::uint64_t value) {
    std::string text = std::to_string(value);
    for (std::size_t at = text.size(); at > 3;) text.insert(at -= 3, 1, ',');
    return text;
}

}  // namespace quv
