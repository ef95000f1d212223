#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/json_cursor.h"
#include "model/geom_kinds.h"

// Reads and writes single values of the native file. `write_value` appends a value to a text.
// `read_value` sets a variable from the JSON of a value. If the file has a value of another type,
// such as a text in place of a number, the variable keeps its default.
//
// Some fields are written in a form that doesn't follow from their type, such as a linetype, which
// is an index in memory and a name in the file. They have a rule: an object whose functions `write`
// and `read` handle this form.
namespace quv::io_json {

/// The JSON of one valid value, without blanks around it. An empty text stands for a missing
/// member.
using RawJson = std::string_view;

// Each of these functions tells whether a value has a certain type. For a missing member all of
// them return false.
inline bool is_text(RawJson raw) { return raw.starts_with('"'); }
inline bool is_list(RawJson raw) { return raw.starts_with('['); }
inline bool is_object(RawJson raw) { return raw.starts_with('{'); }
inline bool is_number(RawJson raw) {
    return !raw.empty() && (raw.front() == '-' || (raw.front() >= '0' && raw.front() <= '9'));
}

void write_value(std::string& out, double value);  // null if infinite or NaN
void write_value(std::string& out, bool value);
void write_value(std::string& out, std::uint64_t value);
void write_value(std::string& out, std::string_view value);
void write_value(std::string& out, P value);
void write_value(std::string& out, std::span<const P> value);
void write_value(std::string& out, const std::vector<std::vector<P>>& value);
void write_value(std::string& out, const std::vector<std::string>& value);
void write_value(std::string& out, OptionalAngle value);
void write_value(std::string& out, const Json& value);
inline void write_value(std::string& out, const std::string& value) {
    write_value(out, std::string_view(value));
}
inline void write_value(std::string& out, const SharedText& value) {
    write_value(out, value.view());
}
inline void write_value(std::string& out, const Points& value) {
    write_value(out, std::span<const P>(value));
}
inline void write_value(std::string& out, const std::vector<P>& value) {
    write_value(out, std::span<const P>(value));
}
template <class T>
void write_value(std::string& out, const std::optional<T>& value) {
    value ? write_value(out, *value) : void(out += "null");
}

void read_value(RawJson raw, double& value);
void read_value(RawJson raw, bool& value);
void read_value(RawJson raw, std::uint64_t& value);  // ignores all but whole numbers from 0 up
void read_value(RawJson raw, std::string& value);
void read_value(RawJson raw, SharedText& value);
void read_value(RawJson raw, P& value);  // missing coordinates are 0
void read_value(RawJson raw, std::vector<P>& value);
void read_value(RawJson raw, Points& value);
void read_value(RawJson raw, std::vector<std::vector<P>>& value);
void read_value(RawJson raw, std::vector<std::string>& value);  // skips elements that are no texts
void read_value(RawJson raw, OptionalAngle& value);
void read_value(RawJson raw, std::optional<double>& value);
void read_value(RawJson raw, std::optional<std::uint64_t>& value);
void read_value(RawJson raw, std::optional<P>& value);
void read_value(RawJson raw, std::optional<SharedText>& value);
/// Returns the content of a JSON string, as a view into `raw`, or into `unescaped` if it has
/// escapes. Returns an empty text for other values.
std::string_view text_of(RawJson raw, std::string& unescaped);
/// Parses a JSON value of any type.
Json json_of(RawJson raw);

/// Appends a JSON list. `item(element)` writes one element.
template <class List, class Item>
void write_list(std::string& out, const List& list, const Item& item) {
    out += '[';
    bool first = true;
    for (const auto& element : list) {
        if (!std::exchange(first, false)) out += ',';
        item(element);
    }
    out += ']';
}
/// Calls `use` with the JSON of each element of a list. Returns false if the value is no list.
template <class Use>
bool for_each_element(RawJson raw, const Use& use) {
    if (!is_list(raw)) return false;
    JsonCursor list(raw);
    for (bool more = list.open('['); more; more = list.more(']')) use(list.skip());
    return true;
}

// --- rules -------------------------------------------------------------------

/// Converts the value of a field by `write_value` and `read_value`. Most fields use this rule.
struct Plain {
    template <class T>
    static void write(std::string& out, const T& value) {
        write_value(out, value);
    }
    template <class T>
    static void read(RawJson raw, T& value) {
        read_value(raw, value);
    }
};

/// A list of numbers. An element that is no number is read as `otherwise`, or skipped if
/// `otherwise` is not set.
struct NumberList {
    std::optional<double> otherwise;

    void write(std::string& out, std::span<const double> values) const;
    void read(RawJson raw, std::vector<double>& values) const;
    void read(RawJson raw, Numbers& values) const {
        std::vector<double> list;
        read(raw, list);
        values = list;
    }
};

/// A number of rows, items or the like, which is at least 1. A number from a file loses its
/// fraction: 2.9 gives 2, and 0 gives 1.
struct Count {
    static void write(std::string& out, std::uint64_t value) { write_value(out, value); }
    static void read(RawJson raw, std::uint64_t& value);
};

/// A whole number that is 0 or more. A number from a file loses its fraction, and a negative one
/// gives 0.
struct Truncated {
    static void write(std::string& out, std::uint64_t value) { write_value(out, value); }
    static void read(RawJson raw, std::uint64_t& value);
};

/// A number above 0. Other numbers in a file are ignored, so the variable keeps its default.
struct Positive {
    static void write(std::string& out, double value) { write_value(out, value); }
    static void read(RawJson raw, double& value);
};

/// A value of an enumeration, which has a name in the file. Unknown names are ignored.
template <class Enum, std::size_t count>
struct Names {
    std::array<std::string_view, count> names;

    void write(std::string& out, Enum value) const {
        write_value(out, names[static_cast<std::size_t>(value)]);
    }
    void read(RawJson raw, Enum& value) const { find(raw, value); }
    bool find(RawJson raw, Enum& value) const {
        std::string unescaped;
        const std::string_view name = text_of(raw, unescaped);
        const auto found = std::find(names.begin(), names.end(), name);
        if (found == names.end()) return false;
        value = static_cast<Enum>(found - names.begin());
        return true;
    }
};
/// The two names that a flag has in the file: the first one for false, the second one for true.
using FlagNames = Names<bool, 2>;

struct ColorText {
    static void write(std::string& out, Color value);
    static void read(RawJson raw, Color& value);
};
/// A colour that may be absent, which is null in the file. "ByLayer" is read as absent.
struct OptionalColorText {
    static void write(std::string& out, const std::optional<Color>& value);
    static void read(RawJson raw, std::optional<Color>& value);
};

}  // namespace quv::io_json
