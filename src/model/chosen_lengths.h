#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "model/units.h"

namespace quv {

struct Document;

/// How lengths that the user sets, such as the height of a text, are shown, typed and stored.
struct ChosenLengths {
    UnitFormat units;
    double stored = 1;  // number that the drawing stores for a length of 1 in `units`

    /// Whether lengths show as decimal numbers, without fractions, feet or inches.
    bool are_numbers() const;
    /// Formats a stored length without rounding it: "1/32" also in a drawing that shows lengths in
    /// sixteenths.
    std::string text(double length) const;
    /// Reads a typed length and returns the number to store. Returns nothing if the text is no
    /// length.
    std::optional<double> read(std::string_view typed) const;

    /// Returns how lengths on paper are shown and typed, which are stored in millimetres. A drawing
    /// that shows decimal numbers shows plain millimetres. Others show paper lengths in their own
    /// format, mostly in inches.
    ChosenLengths on_paper() const;
};

/// Returns the unit and format in which lengths are shown: those of the drawing, but on paper
/// always decimal millimetres.
UnitFormat display_units(const Document& document);

/// Returns how lengths that the user sets, such as the height of a text, are shown, typed and
/// stored. Those of `annotative` objects are lengths on paper.
ChosenLengths chosen_lengths(const Document& document, bool annotative = false);

/// Returns the factor from a typed length as ordinary objects store it to what annotative objects
/// store, which is in millimetres of paper. It is 1 in drawings that show decimal numbers, and
/// otherwise the length of the drawing's unit: 25.4 for fractions of an inch.
double kept_on_paper(const Document& document);

namespace units {

/// Formats a length without rounding it. If the format has fractions, these are as fine as the
/// length needs, down to 1/256. If no fraction is exact, or the format has none, uses as many
/// decimals as the length needs, and at least `decimals`.
std::string exact_length(UnitFormat format, double length, unsigned decimals);

}  // namespace units
}  // namespace quv
