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

// How single values stand in the native file. `write_value` appends a value;
// `read_value` takes it from the file, or leaves it as it is when the file holds
// something else there: so every field keeps its initial value as its default.
//
// A value that doesn't follow from its type has a rule: an object with `write` and
// `read` that does the same.
namespace quv::io_json {

/// The text of one sound JSON value, without blanks around it.
using RawJson = std::string_view;

// What a value is; an empty text, for a member that is missing, is nothing.
inline bool is_text(RawJson raw) { return raw.starts_with('"'); }
inline bool is_list(RawJson raw) { return raw.starts_with('['); }
inline bool is_object(RawJson raw) { return raw.starts_with('{'); }
inline bool is_number(RawJson raw) {
    return !raw.empty() && (raw.front() == '-' || (raw.front() >= '0' && raw.front() <= '9'));
}

void write_value(std::string& out, double value);  // null when it is no number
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
void read_value(RawJson raw, std::uint64_t& value);  // whole and not negative
void read_value(RawJson raw, std::string& value);
void read_value(RawJson raw, SharedText& value);
void read_value(RawJson raw, P& value);  // missing coordinates are 0
void read_value(RawJson raw, std::vector<P>& value);
void read_value(RawJson raw, Points& value);
void read_value(RawJson raw, std::vector<std::vector<P>>& value);
void read_value(RawJson raw, std::vector<std::string>& value);  // texts only
void read_value(RawJson raw, OptionalAngle& value);
void read_value(RawJson raw, std::optional<double>& value);
void read_value(RawJson raw, std::optional<std::uint64_t>& value);
void read_value(RawJson raw, std::optional<P>& value);
void read_value(RawJson raw, std::optional<SharedText>& value);
/// The content of a text, as a view into it or into `unescaped`; empty for
/// everything else.
std::string_view text_of(RawJson raw, std::string& unescaped);
/// Any value, as it is.
Json json_of(RawJson raw);

/// Appends a list; `item` writes one element.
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
/// Calls `use` with each element; false when the value is no list.
template <class Use>
bool for_each_element(RawJson raw, const Use& use) {
    if (!is_list(raw)) return false;
    JsonCursor list(raw);
    for (bool more = list.open('['); more; more = list.more(']')) use(list.skip());
    return true;
}

// --- rules -------------------------------------------------------------------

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

/// A list of numbers. What is no number counts as `otherwise`, or not at all.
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

/// Counts are at least 1; fractions are cut.
struct Count {
    static void write(std::string& out, std::uint64_t value) { write_value(out, value); }
    static void read(RawJson raw, std::uint64_t& value);
};

/// Any number, cut to a whole one that is not negative.
struct Truncated {
    static void write(std::string& out, std::uint64_t value) { write_value(out, value); }
    static void read(RawJson raw, std::uint64_t& value);
};

/// A number above 0; others are ignored.
struct Positive {
    static void write(std::string& out, double value) { write_value(out, value); }
    static void read(RawJson raw, double& value);
};

/// A value of an enumeration by its name; unknown names are ignored.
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
/// "pattern" or "measure" for a flag.
using FlagNames = Names<bool, 2>;

struct ColorText {
    static void write(std::string& out, Color value);
    static void read(RawJson raw, Color& value);
};
/// By layer means none.
struct OptionalColorText {
    static void write(std::string& out, const std::optional<Color>& value);
    static void read(RawJson raw, std::optional<Color>& value);
};

}  // namespace quv::io_json
