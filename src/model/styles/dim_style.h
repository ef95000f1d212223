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

/// One member of a dimension style as drawings keep it, and how it is edited.
struct DimStyleMember {
    std::string_view key, label;
    std::variant<double, std::string_view, bool> usual;
    double drag = 0.01;  // what a pixel of the pointer's way adds
    double least = -1e12, most = 1e12;
    int decimals = 4;  // at most; 0: a whole number
    bool above_zero = false;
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

/// The member of a style that came with an attached drawing: an object with the "units" of
/// that drawing, and the "factor" that gives its lengths from those here.
inline constexpr std::string_view dim_style_origin = "measuredIn";

/// A dimension style as dimensions are drawn with it.
struct DimStyle {
    double scale = 1;  // of all sizes
    double text_height = 2.5;
    double arrow_size = 2.5;
    double gap = 0.625;
    double extension = 1.25;
    unsigned precision = 2;
    unsigned angular_precision = 0;
    std::string suffix;
    UnitFormat units;            // the drawing's own …
    bool has_own_units = false;  // … unless the style has come with another one
    double measure = 1;          // what of them is one unit here
    /// A shaft may lie wholly below its size, so the upper one has a sign. People write the
    /// lower one with a minus and without: it is how far a part may be smaller.
    struct Tolerance {
        double upper = 0, lower = 0;
        friend bool operator==(const Tolerance&, const Tolerance&) = default;
    };
    std::optional<Tolerance> tolerance;
    struct Alternate {
        double factor = 25.4;
        unsigned precision = 2;
        std::string suffix;
        friend bool operator==(const Alternate&, const Alternate&) = default;
    };
    std::optional<Alternate> alternate;

    /// Whether lengths are written in the unit of the style wherever they are measured: feet and
    /// inches, and what came with an attached drawing. All others are millimetres on paper.
    bool tells_true_lengths() const { return has_own_units || units.is_in_feet_and_inches(); }
    /// A style counts in the unit of the drawing. Beside lengths in millimetres, of which each
    /// unit has so many, it says the same.
    void measure_paper(double millimetres);

    /// One of the sizes in relation to the text. Leaders keep the height of theirs, from which
    /// all that they show takes its size.
    double in_text_heights(double size) const { return text_height > 0 ? size / text_height : 1; }

    /// `style` is one entry of "dimStyles", or null for the drawing's own values.
    static DimStyle resolve(const Props& settings, const Json* style);
    /// The whole record of a style: where its entry lacks a member, the drawing's own
    /// value stands.
    static Json from_settings(const Props& settings, std::string_view name);
    friend bool operator==(const DimStyle&, const DimStyle&) = default;
};

}  // namespace quv
