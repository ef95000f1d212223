#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// The looks of an object: its colour, linetype and lineweight. Each can belong to the object
// itself, or come from its layer or from the block reference that shows the object.
namespace quv {

using Json = nlohmann::json;

/// A colour as one number: red in the lowest byte, then green and blue. The highest byte is 0.
using Rgb24 = std::uint32_t;
constexpr Rgb24 rgb24(unsigned r, unsigned g, unsigned b) { return r | g << 8 | b << 16; }

/// The colour of an object or a layer. It can be an index into the palette of 255 colours (Aci),
/// such as 1 for red.
class Color {
  public:
    enum class Kind : std::uint8_t { ByLayer, ByBlock, Aci, Rgb };

    constexpr Color() = default;
    static constexpr Color by_layer() { return {}; }
    static constexpr Color by_block() { return Color(Kind::ByBlock, 0, 0, 0); }
    static constexpr Color aci(std::uint16_t index) {
        return Color(Kind::Aci, static_cast<std::uint8_t>(index),
                     static_cast<std::uint8_t>(index >> 8), 0);
    }
    static constexpr Color rgb(std::uint8_t r, std::uint8_t g, std::uint8_t b) {
        return Color(Kind::Rgb, r, g, b);
    }

    constexpr Kind kind() const { return kind_; }
    constexpr bool is_by_layer() const { return kind_ == Kind::ByLayer; }
    constexpr bool is_by_block() const { return kind_ == Kind::ByBlock; }
    constexpr bool is_aci(std::uint16_t index) const { return *this == aci(index); }
    /// Returns the palette index of an Aci colour.
    constexpr std::uint16_t index() const { return static_cast<std::uint16_t>(a_ | b_ << 8); }
    /// Returns the red part of an Rgb colour, from 0 to 255.
    constexpr std::uint8_t red() const { return a_; }
    constexpr std::uint8_t green() const { return b_; }
    constexpr std::uint8_t blue() const { return c_; }

    /// Returns the colour in which an object is drawn. For ByLayer and ByBlock, this is `layer`,
    /// the colour of the object's layer.
    Rgb24 resolve_rgb(Color layer) const;
    /// Returns the colour at an index of the palette; white if there is none.
    static Rgb24 aci_to_rgb(std::uint16_t index);
    static Rgb24 hsv_to_rgb(double hue_degrees, double saturation, double value);

    /// Returns the colour for lists and reports: "Red", "Color 12" or "10,20,30".
    std::string display_name() const;
    /// Returns the colour as data extraction writes it: "Aci(7)" or "Rgb(255, 128, 0)".
    std::string record_text() const;
    Json to_json() const;
    /// Reads a colour from stored text, such as "7", "#ff8000" or "ByBlock". Other text gives
    /// ByLayer.
    static Color parse(std::string_view text);
    /// Reads a colour that the user types: "red" to "white", 1 to 255, "#rrggbb" or "bylayer".
    /// Returns nothing for other text.
    static std::optional<Color> read(std::string_view typed);
    /// Reads a stored colour, which is a text or the number of a colour in the palette. Numbers
    /// above 256 become 256.
    static Color from_json(const Json* value);

    friend constexpr bool operator==(Color, Color) = default;

  private:
    constexpr Color(Kind kind, std::uint8_t a, std::uint8_t b, std::uint8_t c)
        : kind_(kind), a_(a), b_(b), c_(c) {}
    Kind kind_ = Kind::ByLayer;
    std::uint8_t a_ = 0, b_ = 0, c_ = 0;
};

struct Linetype {
    std::string_view name;
    std::span<const float> dashes;  // lengths of dash, gap, dash, gap … in screen pixels
};
/// All linetypes: Continuous, Dashed, Hidden, Center, Phantom, Dot.
extern const std::array<Linetype, 6> LINETYPES;

/// The numbers by which entities store their linetype: 0 is ByLayer, 1 is ByBlock, and from 2 on
/// they are the rows of LINETYPES.
namespace linetype {
inline constexpr std::uint8_t by_layer = 0, by_block = 1, continuous = 2,
                              count = continuous + std::tuple_size_v<decltype(LINETYPES)>;
std::string_view name(std::uint8_t index);
std::uint8_t index_from_name(std::string_view name);
}  // namespace linetype

/// Lineweights are stored in hundredths of a millimetre, or as one of three special values:
/// ByLayer, ByBlock and the default.
namespace lineweight {
inline constexpr std::int16_t by_layer = -1, by_block = -2, standard = -3;
extern const std::array<std::int16_t, 24> choices;
std::string display(std::int16_t weight);
Json to_json(std::int16_t weight);
std::int16_t from_json(const Json* value, std::int16_t otherwise);
}  // namespace lineweight

}  // namespace quv
