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

/// Returns the factor between two numbers that are stored for the same typed length: from the
/// number in an ordinary object to that in an annotative object. They can differ, because ordinary
/// objects store lengths in drawing units, and annotative objects in millimetres of paper.
///
/// If the drawing shows fractions of an inch, a typed 1/8 means an eighth of an inch for both kinds
/// of objects. It is stored as 0.125 or as 3.175, so the factor is 25.4. If the drawing shows
/// decimal numbers, a typed 2.5 means 2.5 drawing units for an ordinary object, but 2.5 mm for an
/// annotative one, so the factor is 1.
double paper_length_factor(const Document& document);

namespace units {

/// Formats a length without rounding it. In a format with fractions, chooses a denominator of up to
/// 256 that is exact. If there is none, or if the format has no fractions, writes as many decimals
/// as the length needs, and at least `decimals`.
std::string exact_length(UnitFormat format, double length, unsigned decimals);

}  // namespace units
}  // namespace quv
