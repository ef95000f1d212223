#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// How an object looks: its colour, linetype and lineweight, each possibly taken
// from the layer or from the block reference that shows the object.
namespace quv {

using Json = nlohmann::json;

/// Red in the low byte, then green and blue; the top byte is 0.
using Rgb24 = std::uint32_t;
constexpr Rgb24 rgb24(unsigned r, unsigned g, unsigned b) { return r | g << 8 | b << 16; }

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
    /// Of an Aci colour.
    constexpr std::uint16_t index() const { return static_cast<std::uint16_t>(a_ | b_ << 8); }
    /// Of an Rgb colour.
    constexpr std::uint8_t red() const { return a_; }
    constexpr std::uint8_t green() const { return b_; }
    constexpr std::uint8_t blue() const { return c_; }

    /// The colour to show; `layer` serves by-layer and by-block colours.
    Rgb24 resolve_rgb(Color layer) const;
    static Rgb24 aci_to_rgb(std::uint16_t index);
    static Rgb24 hsv_to_rgb(double hue_degrees, double saturation, double value);

    /// "Red", "Color 12", "10,20,30": for lists and reports.
    std::string display_name() const;
    /// "Aci(7)", "Rgb(255, 128, 0)": as data extraction writes it.
    std::string record_text() const;
    Json to_json() const;
    /// Reads the stored text; anything unknown is by layer.
    static Color parse(std::string_view text);
    /// What someone types: "red" to "white", 1 to 255, "#rrggbb" or "bylayer".
    static std::optional<Color> read(std::string_view typed);
    /// Reads a stored value: a text, or a number as an index of at most 256.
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
    std::span<const float> dashes;  // dash, gap, dash, gap … in screen pixels
};
/// Continuous, Dashed, Hidden, Center, Phantom, Dot.
extern const std::array<Linetype, 6> LINETYPES;

/// An entity's linetype: 0 by layer, 1 by block, then the rows of LINETYPES.
namespace linetype {
inline constexpr std::uint8_t by_layer = 0, by_block = 1, continuous = 2,
                              count = continuous + std::tuple_size_v<decltype(LINETYPES)>;
std::string_view name(std::uint8_t index);
std::uint8_t index_from_name(std::string_view name);
}  // namespace linetype

/// Hundredths of a millimetre, or one of three special values.
namespace lineweight {
inline constexpr std::int16_t by_layer = -1, by_block = -2, standard = -3;
extern const std::array<std::int16_t, 24> choices;
std::string display(std::int16_t weight);
Json to_json(std::int16_t weight);
std::int16_t from_json(const Json* value, std::int16_t otherwise);
}  // namespace lineweight

}  // namespace quv
