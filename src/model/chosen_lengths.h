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

    /// Whether lengths are written as decimal numbers, without fractions, feet or inches.
    bool are_numbers() const;
    /// Formats a stored length without rounding it. So 1/32 becomes "1/32", even if the drawing
    /// shows other lengths only in sixteenths.
    std::string text(double length) const;
    /// Reads a typed length and returns the number to store. Returns nothing if the text is no
    /// length.
    std::optional<double> read(std::string_view typed) const;

    /// Returns how lengths on paper are shown and typed. The drawing stores these lengths in
    /// millimetres. If the drawing shows decimal numbers, lengths on paper are also shown in
    /// millimetres. Otherwise they are shown in the drawing's own format, mostly in inches.
    ChosenLengths on_paper() const;
};

/// Returns the unit and the format in which lengths are shown. On paper these are decimal
/// millimetres, elsewhere the unit and the format of the drawing.
UnitFormat display_units(const Document& document);

/// Returns how lengths that the user sets, such as the height of a text, are shown, typed and
/// stored. With `annotative`, returns this for annotative objects, whose lengths are measured on
/// paper.
ChosenLengths chosen_lengths(const Document& document, bool annotative = false);

/// Returns how many times as large the stored number is in an annotative object as in an ordinary
/// one, if the user types the same length for both. Annotative objects store millimetres of paper,
/// and ordinary objects store drawing units.
///
/// If the drawing shows fractions of an inch, a typed 1/8 is stored as 3.175 in an annotative
/// object and as 0.125 in an ordinary one, so the factor is 25.4. If the drawing shows decimal
/// numbers, a typed 2.5 is stored as 2.5 in both, so the factor is 1.
double paper_length_factor(const Document& document);

namespace units {

/// Formats a length without rounding it. In a format with fractions, chooses a denominator of up to
/// 256 that is exact. If there is none, or if the format has no fractions, writes as many decimals
/// as the length needs, and at least `decimals`.
std::string exact_length(UnitFormat format, double length, unsigned decimals);

}  // namespace units
}  // namespace quv
