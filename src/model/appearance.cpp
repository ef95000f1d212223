/*
 * Converts colours, linetypes and lineweights between the small numbers in which they are held and
 * names, JSON and drawable RGB values. One table of named colours works in both directions: it
 * turns palette indexes into RGB values and names, and typed names into indexes. Stored input is
 * read leniently, so Color::parse, Color::from_json and linetype::index_from_name fall back to a
 * fixed value, while Color::read returns nothing for typing it can't use. Both to_json functions
 * write special values such as ByLayer as names, which the matching from_json recognises.
 */
#include "model/appearance.h"

#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv {

namespace {

constexpr Rgb24 white = rgb24(255, 255, 255);

/// A colour with a name. The palette begins with these colours: "Red" has the index 1.
struct NamedColor {
    std::string_view name;
    Rgb24 rgb;
};
constexpr std::array<NamedColor, 9> named_colors{{
    {"Red", rgb24(255, 0, 0)},
    {"Yellow", rgb24(255, 255, 0)},
    {"Green", rgb24(0, 255, 0)},
    {"Cyan", rgb24(0, 255, 255)},
    {"Blue", rgb24(0, 0, 255)},
    {"Magenta", rgb24(255, 0, 255)},
    {"White", white},
    {"Gray", rgb24(128, 128, 128)},
    {"Light gray", rgb24(192, 192, 192)},
}};

// Gives nothing for ByLayer and ByBlock, which tells resolve_rgb to go on to the layer.
std::optional<Rgb24> own_rgb(Color color) {
    switch (color.kind()) {
        case Color::Kind::Aci:
            return Color::aci_to_rgb(color.index());
        case Color::Kind::Rgb:
            return rgb24(color.red(), color.green(), color.blue());
        default:
            return std::nullopt;
    }
}

/// Reads two hexadecimal digits. Returns 255 for anything else.
std::uint8_t hex_byte(std::string_view digits) {
    return parse_whole<std::uint8_t>(digits, 16).value_or(255);
}

std::string hex_text(Color color) {
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text = "#";
    for (const std::uint8_t byte : {color.red(), color.green(), color.blue()}) {
        // The high four bits give the first digit, the low four bits the second: 128 is 8 * 16 + 0
        // and becomes "80".
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

}  // namespace

Rgb24 Color::resolve_rgb(Color layer) const {
    if (const auto own = own_rgb(*this)) return *own;
    // A layer's colour can itself be ByLayer or ByBlock. The search ends there with white.
    return own_rgb(layer).value_or(white);
}

Rgb24 Color::aci_to_rgb(std::uint16_t index) {
    // Index 0 must stay out, because index - 1 would then lie outside the table.
    if (index >= 1 && index <= named_colors.size()) return named_colors[index - 1].rgb;
    if (index >= 10 && index <= 249) {
        constexpr std::array<double, 5> values{1.0, 0.8, 0.6, 0.5, 0.3};
        // Each block of ten indexes shares a hue, 15 degrees after the previous block. Within a
        // block, each pair of indexes shares a brightness, and the odd one has half the
        // saturation. For example, index 35 has place 25: hue 2 * 15 = 30, saturation 0.5, and
        // values[5 / 2], which is 0.6.
        const int place = index - 10;
        return hsv_to_rgb(place / 10 * 15, index % 2 == 1 ? 0.5 : 1.0, values[place % 10 / 2]);
    }
    if (index >= 250 && index <= 255) {
        constexpr std::array<unsigned, 6> grays{51, 91, 132, 173, 214, 255};
        const unsigned gray = grays[index - 250];
        return rgb24(gray, gray, gray);
    }
    // Reached by index 0 and by indexes above 255, which parse and from_json can produce.
    return white;
}

// Builds the colour from three parts: the strongest channel gets `chroma`, the second `middle`,
// the weakest 0, and `lift` is added to all three. With hue 30, saturation 0.5 and value 0.6,
// chroma is 0.3, middle 0.15 and lift 0.3, so red, green and blue are 0.6, 0.45 and 0.3 of 255.
Rgb24 Color::hsv_to_rgb(double hue_degrees, double saturation, double value) {
    const double chroma = saturation * value;
    const double sixth = hue_degrees / 60;
    const double middle = chroma * (1 - std::abs(std::fmod(sixth, 2) - 1));
    const double lift = value - chroma;
    const auto channel = [&](double part) {
        // The result fits into a byte, so the shifts in rgb24 can't spill into the next channel.
        return unsigned{saturate<std::uint8_t>((part + lift) * 255)};
    };
    const auto color = [&](double r, double g, double b) {
        return rgb24(channel(r), channel(g), channel(b));
    };
    switch (saturate<std::uint8_t>(sixth)) {
        case 0:
            return color(chroma, middle, 0);
        case 1:
            return color(middle, chroma, 0);
        case 2:
            return color(0, chroma, middle);
        case 3:
            return color(0, middle, chroma);
        case 4:
            return color(middle, 0, chroma);
        // Also takes a hue of 360. There `middle` is 0, which gives the same colour as hue 0.
        default:
            return color(chroma, 0, middle);
    }
}

std::string Color::display_name() const {
    switch (kind_) {
        case Kind::ByLayer:
            return "ByLayer";
        case Kind::ByBlock:
            return "ByBlock";
        case Kind::Rgb:
            return message("{},{},{}", red(), green(), blue());
        case Kind::Aci:
            break;
    }
    if (index() >= 1 && index() <= named_colors.size()) {
        return std::string(named_colors[index() - 1].name);
    }
    return message("Color {}", index());
}

std::string Color::record_text() const {
    switch (kind_) {
        case Kind::Aci:
            return message("Aci({})", index());
        case Kind::Rgb:
            return message("Rgb({}, {}, {})", red(), green(), blue());
        default:
            return display_name();
    }
}

Json Color::to_json() const {
    switch (kind_) {
        case Kind::Aci:
            // Written as a number so that from_json can tell an index from the text forms.
            return std::uint64_t{index()};
        case Kind::Rgb:
            return hex_text(*this);
        default:
            return display_name();
    }
}

// Never fails. A pair of characters after "#" that isn't hexadecimal counts as 255, and an index
// isn't limited to the palette: "300" gives the index 300, which is drawn white.
Color Color::parse(std::string_view text) {
    if (text == "ByLayer" || text == "BYLAYER" || text == "bylayer") return by_layer();
    if (text == "ByBlock" || text == "BYBLOCK" || text == "byblock") return by_block();
    if (text.size() == 7 && text.front() == '#') {
        return rgb(hex_byte(text.substr(1, 2)), hex_byte(text.substr(3, 2)),
                   hex_byte(text.substr(5, 2)));
    }
    const auto index = parse_whole<std::uint16_t>(text);
    return index ? aci(*index) : by_layer();
}

std::optional<Color> Color::read(std::string_view typed) {
    // Only the first seven names can be typed. Gray and light gray are reached by their numbers, 8
    // and 9.
    constexpr std::uint16_t last_named = 7, last = 255;
    if (equal_ignoring_case(typed, "ByLayer")) return by_layer();
    for (std::uint16_t i = 1; i <= last_named; ++i) {
        if (equal_ignoring_case(typed, named_colors[i - 1].name)) return aci(i);
    }
    if (typed.starts_with('#')) {
        // Checks the digits first, because parse would turn bad ones into 255 instead of rejecting
        // them.
        const bool digits =
            typed.find_first_not_of("0123456789abcdefABCDEF", 1) == std::string_view::npos;
        return digits && typed.size() == 7 ? std::optional(parse(typed)) : std::nullopt;
    }
    // std::from_chars doesn't accept a leading plus sign.
    if (typed.starts_with('+')) typed.remove_prefix(1);
    std::uint16_t index = 0;
    const char* end = typed.data() + typed.size();
    const auto [stop, error] = std::from_chars(typed.data(), end, index);
    // Requires the number to use up the whole text, so "12a" is refused. Numbers too large for 16
    // bits arrive here as an error.
    if (error != std::errc() || stop != end || index < 1 || index > last) return {};
    return aci(index);
}

Color Color::from_json(const Json* value) {
    if (const auto text = json_as_text(value)) return parse(*text);
    if (!value || !value->is_number()) return by_layer();
    const bool whole = value->is_number_unsigned() ||
                       (value->is_number_integer() && value->get<std::int64_t>() >= 0);
    // Limits the number before narrowing it to 16 bits; otherwise 65537 would wrap round to 1,
    // which is red. Negative and fractional numbers become 7, white.
    return aci(whole ? static_cast<std::uint16_t>(
                           std::min<std::uint64_t>(value->get<std::uint64_t>(), 256))
                     : 7);
}

// --- linetypes ---------------------------------------------------------------

namespace {
// Linetype holds only a span, so these arrays must live as long as LINETYPES. Each has an even
// number of lengths, so that a pattern ends with a gap.
constexpr std::array<float, 2> dashed{12, 6};
constexpr std::array<float, 2> hidden{6, 4};
constexpr std::array<float, 4> center{20, 5, 4, 5};
constexpr std::array<float, 6> phantom{22, 5, 4, 5, 4, 5};
constexpr std::array<float, 2> dotted{1.5F, 4};
}  // namespace

// The order is part of the stored numbers: Dashed is row 1 and therefore 3. Moving a row would
// change the linetype of existing entities.
const std::array<Linetype, 6> LINETYPES{{
    {"Continuous", {}},
    {"Dashed", dashed},
    {"Hidden", hidden},
    {"Center", center},
    {"Phantom", phantom},
    {"Dot", dotted},
}};

std::string_view linetype::name(std::uint8_t index) {
    if (index == by_layer) return "ByLayer";
    if (index == by_block) return "ByBlock";
    // Can't go below 0, since 0 and 1 were handled above. Numbers past the last row, such as 8,
    // are shown as Continuous.
    const std::size_t row = index - continuous;
    return LINETYPES[row < LINETYPES.size() ? row : 0].name;
}

// A missing name means ByLayer, but an unknown name means Continuous.
std::uint8_t linetype::index_from_name(std::string_view name) {
    if (name.empty() || equal_ignoring_case(name, "ByLayer")) return by_layer;
    if (equal_ignoring_case(name, "ByBlock")) return by_block;
    for (std::size_t row = 0; row < LINETYPES.size(); ++row) {
        if (equal_ignoring_case(name, LINETYPES[row].name)) {
            return static_cast<std::uint8_t>(continuous + row);
        }
    }
    return continuous;
}

// --- lineweights -------------------------------------------------------------

namespace lineweight {

const std::array<std::int16_t, 24> choices{0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                           53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};

namespace {
struct SpecialWeight {
    std::int16_t weight;
    std::string_view name;
};
constexpr std::array<SpecialWeight, 3> specials{
    {{standard, "Default"}, {by_block, "ByBlock"}, {by_layer, "ByLayer"}}};

// Shared by display and to_json, so that the negative special values are never written as
// millimetres.
std::optional<std::string_view> special_name(std::int16_t weight) {
    for (const SpecialWeight& special : specials) {
        if (special.weight == weight) return special.name;
    }
    return std::nullopt;
}
}  // namespace

std::string display(std::int16_t weight) {
    if (const auto name = special_name(weight)) return std::string(*name);
    return format_fixed_decimals(weight / 100.0, 2) + " mm";
}

Json to_json(std::int16_t weight) {
    if (const auto name = special_name(weight)) return std::string(*name);
    return weight / 100.0;
}

// Accepts a number in millimetres, or a text with a special name or a number. Returns `otherwise`
// if no number comes out.
std::int16_t from_json(const Json* value, std::int16_t otherwise) {
    std::optional<double> millimetres = json_as_number(value);
    if (const auto text = json_as_text(value)) {
        for (const SpecialWeight& special : specials) {
            if (equal_ignoring_case(*text, special.name)) return special.weight;
        }
        millimetres = parse_number(*text);
    }
    if (!millimetres) return otherwise;
    // Rounds because the product can fall just short: 0.29 * 100 is slightly less than 29 in
    // floating point.
    return saturate<std::int16_t>(std::round(*millimetres * 100));
}

}  // namespace lineweight
}  // namespace quv
