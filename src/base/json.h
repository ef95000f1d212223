#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "base/props.h"

// JSON values as the drawing keeps them: unsigned, signed and floating numbers
// stay apart (1 is not 1.0) and objects are ordered by the bytes of their keys.
namespace quv {

/// Equal kind, equal content; nothing equals a value that is not a number.
bool json_value_eq(const Json& a, const Json& b);

/// A number as JSON holds it: infinite or not-a-number becomes null.
Json json_number(double value);

/// The number in any of its three forms, or nothing for every other kind.
std::optional<double> json_as_number(const Json* value);
std::optional<std::string_view> json_as_text(const Json* value);
std::optional<bool> json_as_flag(const Json* value);

/// The member of an object; null when `value` is no object or lacks the key.
const Json* json_member(const Json* value, std::string_view key);

struct JsonError {
    std::size_t line = 0;    // from 1
    std::size_t column = 0;  // from 1, in bytes
    std::string reason;      // "expected a value", without a place
};

/// Reads one JSON text: at most 128 levels deep, the last of equal keys wins.
/// On failure the value is null and `error` says where and why.
Json json_parse(std::string_view text, JsonError* error = nullptr);

/// Writes a value without blanks; floats in their shortest form that reads
/// back ("2.0" stays "2.0"). Appends to `out`.
void json_write(const Json& value, std::string& out);
std::string json_text(const Json& value);
/// A text in quotes, escaped; wrong UTF-8 becomes U+FFFD.
void append_json_text(std::string& out, std::string_view text);

}  // namespace quv
