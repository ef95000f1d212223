/*
 * Converts between the text a user types or sees for a length and the number the drawing stores.
 * The settings give a unit and format, which paper space replaces with decimal millimetres;
 * annotative objects then switch to paper units. Reading multiplies by `stored` and showing
 * divides by it, so the two must stay inverse.
 */
#include "model/chosen_lengths.h"

#include <algorithm>
#include <cmath>

#include "model/document.h"

namespace quv {

using Style = UnitFormat::Style;

bool ChosenLengths::are_numbers() const {
    return units.format == Style::Decimal || units.format == Style::Scientific;
}

std::string ChosenLengths::text(double length) const {
    return units::exact_length(units, length / stored, units.precision);
}

std::optional<double> ChosenLengths::read(std::string_view typed) const {
    const auto length = units::parse_length(typed, units.unit);
    return length ? std::optional(*length * stored) : std::nullopt;
}

ChosenLengths ChosenLengths::on_paper() const {
    ChosenLengths paper = *this;
    if (are_numbers()) {
        paper.units.unit = "mm";
        // `stored` keeps its value here: with the default of 1, a typed 2.5 is stored as 2.5.
        return paper;
    }
    // Formats with feet and inches use inches on paper. So do fractions of a foot: "1/8" then means
    // an eighth of an inch.
    if (units.format != Style::Fractional || units.unit == "ft") paper.units.unit = "in";
    // Must follow the choice of unit above. With inches this is 25.4, so a typed 1/8 is stored as
    // 3.175.
    paper.stored = units::mm_per_unit(paper.units.unit);
    return paper;
}

UnitFormat display_units(const Document& document) {
    UnitFormat units = UnitFormat::from_settings(document.settings);
    if (document.paper_space) {
        units.unit = "mm";
        units.format = UnitFormat::Style::Decimal;
    }
    return units;
}

ChosenLengths chosen_lengths(const Document& document, bool annotative) {
    const ChosenLengths own{display_units(document)};
    return annotative && !document.paper_space ? own.on_paper() : own;
}

double paper_length_factor(const Document& document) {
    const ChosenLengths own{display_units(document)};
    return own.are_numbers() ? 1 : units::mm_per_unit(own.units.unit);
}

std::string units::exact_length(UnitFormat format, double length, unsigned decimals) {
    constexpr std::uint32_t finest = 256;
    if (format.format == Style::Architectural || format.format == Style::Fractional) {
        // Tries ever finer denominators until the text, parsed back, gives the length again. From
        // 16, a length of 1/32 fails once and succeeds at 32.
        for (; format.denominator <= finest; format.denominator *= 2) {
            const std::string fraction = format_length(format, length, 0);
            const auto told = parse_length(fraction, format.unit);
            if (told && std::abs(*told - length) <= 1e-6 * std::abs(length)) return fraction;
        }
        format.format = format.format == Style::Architectural ? Style::Engineering : Style::Decimal;
    }
    return format_length(format, length, std::max(decimals, needed_decimals(format, length)));
}

}  // namespace quv
