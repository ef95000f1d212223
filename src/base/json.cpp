/*
 * Compares, looks into and writes JSON values. The functions that look into a value take a pointer
 * and give nothing for null or for a value of another kind, so lookups can be chained and tested
 * once at the end. Writing is one recursion through `json_write`, which appends every part to the
 * same string; keys and string values both go through `append_json_text`.
 */
#include "base/json.h"

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

// Looks only at the kind of `a`, so both values must already have the same kind, as
// `json_value_eq` ensures. Integers are compared as integers, because a double can't tell 2^53
// from 2^53 + 1.
bool equal_numbers(const Json& a, const Json& b) {
    if (a.is_number_float()) return a.get<double>() == b.get<double>();
    if (a.is_number_unsigned()) return a.get<std::uint64_t>() == b.get<std::uint64_t>();
    return a.get<std::int64_t>() == b.get<std::int64_t>();
}

void append_escaped(std::string& out, char c) {
    constexpr std::string_view hex = "0123456789abcdef";
    switch (c) {
        case '"':
            out += "\\\"";
            break;
        case '\\':
            out += "\\\\";
            break;
        case '\b':
            out += "\\b";
            break;
        case '\f':
            out += "\\f";
            break;
        case '\n':
            out += "\\n";
            break;
        case '\r':
            out += "\\r";
            break;
        case '\t':
            out += "\\t";
            break;
        default:
            out += "\\u00";
            out += hex[c >> 4];
            out += hex[c & 15];
    }
}

}  // namespace

bool json_value_eq(const Json& a, const Json& b) {
    // Equal sizes are also a precondition for both calls of `std::equal` below, which get no end
    // for the second range.
    if (a.type() != b.type() || a.size() != b.size()) return false;
    if (a.is_number()) return equal_numbers(a, b);
    if (a.is_array()) return std::equal(a.begin(), a.end(), b.begin(), json_value_eq);
    if (!a.is_object()) return a == b;
    const auto& left = a.get_ref<const JsonMap&>();
    const auto& right = b.get_ref<const JsonMap&>();
    // Both maps are sorted by key, so equal objects have equal members at equal places, and one
    // walk through both is enough.
    return std::equal(left.begin(), left.end(), right.begin(), [](const auto& x, const auto& y) {
        return x.first == y.first && json_value_eq(x.second, y.second);
    });
}

Json json_number(double value) { return std::isfinite(value) ? Json(value) : Json(nullptr); }

std::optional<double> json_as_number(const Json* value) {
    if (!value || !value->is_number()) return std::nullopt;
    // Integers are converted, so those beyond 2^53 may be rounded.
    return value->get<double>();
}

std::optional<std::string_view> json_as_text(const Json* value) {
    if (!value || !value->is_string()) return std::nullopt;
    // The view points into the string of `value` and must not outlive it.
    return value->get_ref<const std::string&>();
}

std::optional<bool> json_as_flag(const Json* value) {
    if (!value || !value->is_boolean()) return std::nullopt;
    return value->get<bool>();
}

const Json* json_member(const Json* value, std::string_view key) {
    if (!value || !value->is_object()) return nullptr;
    const auto& members = value->get_ref<const JsonMap&>();
    const auto found = members.find(key);
    return found == members.end() ? nullptr : &found->second;
}

void append_json_text(std::string& out, std::string_view text) {
    // Declared outside the `if`, since `text` may view it until the end of the function.
    std::string cleaned;
    if (!valid_utf8(text)) text = cleaned = clean_utf8(text);
    out += '"';
    // Start of the bytes that aren't copied yet. For a"b, the quote at 1 first appends "a", then
    // its escape, and sets this to 2; "b" follows after the loop.
    std::size_t plain = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const auto byte = static_cast<unsigned char>(text[at]);
        if (byte >= 0x20 && byte != '"' && byte != '\\') continue;
        out += text.substr(plain, at - plain);
        append_escaped(out, text[at]);
        plain = at + 1;
    }
    out += text.substr(plain);
    out += '"';
}

void json_write(const Json& value, std::string& out) {
    switch (value.type()) {
        case Json::value_t::boolean:
            out += value.get<bool>() ? "true" : "false";
            break;
        case Json::value_t::number_unsigned:
            out += std::to_string(value.get<std::uint64_t>());
            break;
        case Json::value_t::number_integer:
            out += std::to_string(value.get<std::int64_t>());
            break;
        case Json::value_t::number_float:
            append_json_number(out, value.get<double>());
            break;
        case Json::value_t::string:
            append_json_text(out, value.get_ref<const std::string&>());
            break;
        case Json::value_t::array: {
            out += '[';
            for (const Json& item : value) {
                // Compares addresses, not values, so a later item that equals the first still gets
                // its comma.
                if (&item != &value.front()) out += ',';
                json_write(item, out);
            }
            out += ']';
            break;
        }
        case Json::value_t::object: {
            out += '{';
            bool first = true;
            for (const auto& [key, member] : value.get_ref<const JsonMap&>()) {
                if (!std::exchange(first, false)) out += ',';
                append_json_text(out, key);
                out += ':';
                json_write(member, out);
            }
            out += '}';
            break;
        }
        default:
            out += "null";
    }
}

std::string json_text(const Json& value) {
    std::string out;
    json_write(value, out);
    return out;
}

}  // namespace quv
