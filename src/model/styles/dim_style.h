#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "base/props.h"
#include "model/units.h"

namespace quv {

/// One member of dimension styles: its key in the file, its default value, and how users edit it.
struct DimStyleMember {
    std::string_view key, label;
    std::variant<double, std::string_view, bool> usual;  // the default value
    double drag = 0.01;  // change of the value when its input field is dragged by one pixel
    double least = -1e12, most = 1e12;
    int decimals = 4;         // how many decimals the input field can show; 0: whole numbers
    bool above_zero = false;  // the value can't be 0
};
inline constexpr auto dim_style_members = std::to_array<DimStyleMember>({
    {.key = "dimTxt", .label = "Text height", .usual = 2.5, .least = 1e-6, .above_zero = true},
    {"dimArr", "Arrow size", 2.5},
    {"dimGap", "Text / extension gap", 0.625},
    {"dimExt", "Extension beyond line", 1.25},
    {.key = "dimScale", .label = "Overall scale", .usual = 1.0, .least = 1e-6, .above_zero = true},
    {"dimPrec", "Decimal places", 2.0, 0.05, 0, 8, 0},
    {"angPrec", "Angle decimal places", 0.0, 0.05, 0, 8, 0},
    {"tolUpper", "Upper tolerance", 0.0},
    {"tolLower", "Lower tolerance", 0.0},
    {"altFactor", "Alternate multiplier", 25.4},
    {"altPrec", "Alternate decimal places", 2.0, 0.05, 0, 8, 0},
    {"dimSuffix", "Suffix", ""},
    {"altSuffix", "Alternate suffix", ""},
    {"tolEnabled", "Show tolerances", false},
    {"altEnabled", "Show alternate units", false},
});

/// Dimension styles from an attached drawing have an object with this key in their records. Its
/// member "units" has the units of the attached drawing, and "factor" converts lengths into these
/// units.
inline constexpr std::string_view attached_units_key = "measuredIn";

/// A dimension style, with all values that are needed to draw a dimension.
struct DimStyle {
    double scale = 1;  // multiplies all sizes
    double text_height = 2.5;
    double arrow_size = 2.5;
    double gap = 0.625;
    double extension = 1.25;
    unsigned precision = 2;
    unsigned angular_precision = 0;
    std::string suffix;
    UnitFormat units;            // units and format in which lengths are written
    bool has_own_units = false;  // whether `units` come from an attached drawing
    double measure = 1;          // factor that converts measured lengths into `units`
    /// The allowed deviations from the nominal length of a part. `upper` is how much longer than
    /// its nominal length the part may be. It can be negative, because a shaft may have to be
    /// thinner than its nominal size. `lower` is how much shorter than its nominal length the part
    /// may be. It is never negative, although some users type it with a minus.
    struct Tolerance {
        double upper = 0, lower = 0;
        friend bool operator==(const Tolerance&, const Tolerance&) = default;
    };
    std::optional<Tolerance> tolerance;
    /// A second value below the measured one, which shows the length in another unit (alternate
    /// units).
    struct Alternate {
        double factor = 25.4;
        unsigned precision = 2;
        std::string suffix;
        friend bool operator==(const Alternate&, const Alternate&) = default;
    };
    std::optional<Alternate> alternate;

    /// Whether dimensions on paper show their lengths in `units`. This is the case for feet and
    /// inches, and for styles from attached drawings. With all other styles, dimensions on paper
    /// show millimetres.
    bool converts_on_paper() const { return has_own_units || units.is_in_feet_and_inches(); }
    /// Adapts the style to dimensions on paper, whose measured lengths are in millimetres. Converts
    /// the tolerances and the factor for alternate units, which are stored for drawing units.
    /// `millimetres` is the length of one drawing unit.
    void adapt_to_paper(double millimetres);

    /// Returns a size of this style, such as that of arrows, as a multiple of the text height.
    /// Leaders need this, because they have a text height of their own, and all of their sizes
    /// depend on it.
    double in_text_heights(double size) const { return text_height > 0 ? size / text_height : 1; }

    /// Reads a style from its record in the setting "dimStyles". `style` is this record. Null
    /// counts as an empty record. Members that the record lacks have the values of the drawing's
    /// settings.
    static DimStyle resolve(const Props& settings, const Json* style);
    /// Returns the record of a style with all members. Members that the stored record lacks have
    /// the values of the drawing's settings.
    static Json from_settings(const Props& settings, std::string_view name);
    friend bool operator==(const DimStyle&, const DimStyle&) = default;
};

}  // namespace quv
