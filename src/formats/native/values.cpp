/*
 * Turns single C++ values into JSON text and back. The writers append to a text that the caller
 * owns, and lists go through the writers of their elements. The readers get JSON that is already
 * cut out, check its type, and hand list elements to the readers of the element types. The rules
 * at the end build on these functions for fields with limits or forms of their own.
 */
#include "formats/native/values.h"

#include <charconv>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"

namespace quv::io_json {

void write_value(std::string& out, double value) { append_json_number(out, value); }
void write_value(std::string& out, bool value) { out += value ? "true" : "false"; }
void write_value(std::string& out, std::uint64_t value) {
    // The greatest value, 18446744073709551615, has 20 digits, so the conversion can't run out of
    // space. It writes no terminating zero, so the end is taken from `ptr`.
    char digits[20];
    out.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}
void write_value(std::string& out, std::string_view value) { append_json_text(out, value); }
void write_value(std::string& out, OptionalAngle value) { append_json_number(out, *value); }
void write_value(std::string& out, const Json& value) { json_write(value, out); }

void write_value(std::string& out, P value) {
    out += "{\"x\":";
    append_json_number(out, value.x);
    out += ",\"y\":";
    append_json_number(out, value.y);
    out += '}';
}
void write_value(std::string& out, std::span<const P> value) {
    write_list(out, value, [&](P point) { write_value(out, point); });
}
void write_value(std::string& out, const std::vector<std::vector<P>>& value) {
    write_list(out, value, [&](const std::vector<P>& points) { write_value(out, points); });
}
void write_value(std::string& out, const std::vector<std::string>& value) {
    write_list(out, value, [&](const std::string& text) { write_value(out, text); });
}

void read_value(RawJson raw, double& value) {
    if (is_number(raw)) value = json_number_content(raw);
}
// The first letter is enough, because in valid JSON only `true` and `false` begin with these
// letters.
void read_value(RawJson raw, bool& value) {
    if (raw.front() == 't') value = true;
    if (raw.front() == 'f') value = false;
}
void read_value(RawJson raw, std::uint64_t& value) {
    if (const auto whole = parse_whole<std::uint64_t>(raw)) value = *whole;
}
void read_value(RawJson raw, std::string& value) {
    std::string unescaped;
    if (is_text(raw)) value = json_string_content(raw, unescaped);
}
void read_value(RawJson raw, SharedText& value) {
    std::string unescaped;
    if (is_text(raw)) value = json_string_content(raw, unescaped);
}

// Resets the point before the type is checked, so a value that is no object gives (0, 0) and not
// the former point.
void read_value(RawJson raw, P& value) {
    value = {};
    if (!is_object(raw)) return;
    std::string unescaped;
    JsonCursor object(raw);
    for (bool more = object.open('{'); more; more = object.more('}')) {
        const std::string_view key = object.key(unescaped);
        double* const coordinate = key == "x" ? &value.x : key == "y" ? &value.y : nullptr;
        // Values of unknown keys are skipped too, since the cursor must stand behind the value
        // before `more` is called.
        const RawJson member = object.skip();
        if (!coordinate) continue;
        *coordinate = 0;
        // The coordinate was just set to 0, so the last of two equal keys counts, even if it is
        // null: {"x":5,"x":null} gives 0.
        read_value(member, *coordinate);
    }
}
void read_value(RawJson raw, std::vector<P>& value) {
    // The points are collected aside, so a value that is no list leaves `value` alone, while []
    // empties it. An element that is no object still takes its place as (0, 0).
    std::vector<P> points;
    if (for_each_element(raw, [&](RawJson item) { read_value(item, points.emplace_back()); })) {
        value = std::move(points);
    }
}
void read_value(RawJson raw, Points& value) {
    std::vector<P> points;
    read_value(raw, points);
    value = points;
}
// Appends without clearing `value`. An element that is no list becomes an empty inner list, so
// later ones keep their positions.
void read_value(RawJson raw, std::vector<std::vector<P>>& value) {
    for_each_element(raw, [&](RawJson item) { read_value(item, value.emplace_back()); });
}
void read_value(RawJson raw, std::vector<std::string>& value) {
    for_each_element(raw, [&](RawJson item) {
        // Checked before `emplace_back`, or else a number would leave an empty text behind.
        if (is_text(item)) read_value(item, value.emplace_back());
    });
}

void read_value(RawJson raw, OptionalAngle& value) {
    if (is_number(raw)) value = json_number_content(raw);
}
void read_value(RawJson raw, std::optional<double>& value) {
    if (is_number(raw)) value = json_number_content(raw);
}
void read_value(RawJson raw, std::optional<std::uint64_t>& value) {
    if (const auto whole = parse_whole<std::uint64_t>(raw)) value = *whole;
}
void read_value(RawJson raw, std::optional<P>& value) {
    // Without this check, `emplace` would turn null into a point at (0, 0) instead of no point.
    if (is_object(raw)) read_value(raw, value.emplace());
}
void read_value(RawJson raw, std::optional<SharedText>& value) {
    if (is_text(raw)) read_value(raw, value.emplace());
}

std::string_view text_of(RawJson raw, std::string& unescaped) {
    return is_text(raw) ? json_string_content(raw, unescaped) : std::string_view{};
}
Json json_of(RawJson raw) { return JsonCursor(raw).value(); }

void NumberList::write(std::string& out, std::span<const double> values) const {
    write_list(out, values, [&](double value) { write_value(out, value); });
}
void NumberList::read(RawJson raw, std::vector<double>& values) const {
    // With `otherwise` = 0, the list [1,null,3] gives 1, 0, 3. Without it, the result is 1, 3.
    for_each_element(raw, [&](RawJson item) {
        if (is_number(item)) {
            values.push_back(json_number_content(item));
        } else if (otherwise) {
            values.push_back(*otherwise);
        }
    });
}

void Count::read(RawJson raw, std::uint64_t& value) {
    // The lower limit applies after the fraction is dropped: 0.5 becomes 0 and then 1.
    if (is_number(raw))
        value = std::max<std::uint64_t>(1, saturate<std::uint64_t>(json_number_content(raw)));
}
void Truncated::read(RawJson raw, std::uint64_t& value) {
    if (is_number(raw)) value = saturate<std::uint64_t>(json_number_content(raw));
}
void Positive::read(RawJson raw, double& value) {
    if (is_number(raw) && json_number_content(raw) > 0) value = json_number_content(raw);
}

void ColorText::write(std::string& out, Color value) { json_write(value.to_json(), out); }
void ColorText::read(RawJson raw, Color& value) {
    const Json json = json_of(raw);
    value = Color::from_json(&json);
}
void OptionalColorText::write(std::string& out, const std::optional<Color>& value) {
    value ? ColorText::write(out, *value) : void(out += "null");
}
void OptionalColorText::read(RawJson raw, std::optional<Color>& value) {
    Color color;
    ColorText::read(raw, color);
    // A colour by layer doesn't reset `value`, so only a variable that was empty before ends up as
    // absent.
    if (!color.is_by_layer()) value = color;
}

}  // namespace quv::io_json
