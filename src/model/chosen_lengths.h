#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "model/units.h"

namespace quv {

struct Document;

/// How the lengths that somebody chooses, such as the height of a text, are shown and typed.
struct ChosenLengths {
    UnitFormat units;
    double stored = 1;  // what the drawing keeps for one of these units

    /// Whether they are shown as plain numbers.
    bool are_numbers() const;
    /// Exact, also where the drawing's smallest fraction is larger.
    std::string text(double length) const;
    /// Nothing for a text that is no length.
    std::optional<double> read(std::string_view typed) const;

    /// Those on paper, which are kept in millimetres. There a plain number stays one where
    /// the drawing shows plain numbers.
    ChosenLengths on_paper() const;
};

/// How lengths are shown: as the drawing wants it, on paper always in millimetres.
UnitFormat display_units(const Document& document);

/// The same for lengths that are chosen, such as the height of a text; those of annotative
/// objects are on paper.
ChosenLengths chosen_lengths(const Document& document, bool annotative = false);

/// What annotative objects keep for a chosen length of which others keep 1, when both read the
/// same.
double kept_on_paper(const Document& document);

namespace units {

/// A fraction where one tells the length, down to 256ths; else as many decimals as it needs, and no
/// fewer than these.
std::string exact_length(UnitFormat format, double length, unsigned decimals);

}  // namespace units
}  // namespace quv
