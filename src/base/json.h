#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "base/props.h"

// Reads, compares and writes JSON values. Unsigned integers, signed integers and floating-point
// numbers are different kinds of values (1 is not 1.0). The members of an object are sorted by the
// bytes of their keys.
namespace quv {

/// Whether two values have the same kind and the same content. A NaN equals nothing, not even
/// itself.
bool json_value_eq(const Json& a, const Json& b);

/// Returns a number as a JSON value. Infinity and NaN become null, since JSON has neither.
Json json_number(double value);

/// Returns the number if `value` is an integer or a floating-point number, otherwise nothing.
std::optional<double> json_as_number(const Json* value);
std::optional<std::string_view> json_as_text(const Json* value);
std::optional<bool> json_as_flag(const Json* value);

/// Returns the member `key` of an object, or null if `value` is no object or lacks the key.
const Json* json_member(const Json* value, std::string_view key);

struct JsonError {
    std::size_t line = 0;    // counted from 1
    std::size_t column = 0;  // in bytes, counted from 1
    std::string reason;      // such as "expected a value"
};

/// Parses a JSON text. Values may be nested 128 levels deep. If an object has the same key twice,
/// the last value counts. After an error the result is null, and `error` says where and why.
Json json_parse(std::string_view text, JsonError* error = nullptr);

/// Appends a value to `out` as JSON text without white space. A floating-point number gets the
/// fewest digits that read back to the same value, but always a point or an exponent: 2.0 becomes
/// "2.0", not "2".
void json_write(const Json& value, std::string& out);
std::string json_text(const Json& value);
/// Appends a text to `out` as a JSON string, with quotes and escapes. Invalid UTF-8 becomes U+FFFD.
void append_json_text(std::string& out, std::string_view text);

}  // namespace quv
