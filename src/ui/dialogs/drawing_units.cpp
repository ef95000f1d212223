/*
 * Edits the length format and the insertion unit of a drawing in a modal dialog that is laid out
 * anew each frame. The rows write straight into `units.format`, so the sample and the scale toggle
 * below them already show a choice made in the same frame. Only OK hands the result to
 * `drawing_units::apply`; Cancel just closes the dialog.
 */
#include "app/dialogs/drawing_units.h"

#include <array>

#include "app/app.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using Style = UnitFormat::Style;

void length_type(UnitFormat& format) {
    constexpr std::array styles{Style::Decimal, Style::Architectural, Style::Engineering,
                                Style::Fractional, Style::Scientific};
    std::array<std::string_view, styles.size()> names;
    std::ranges::transform(styles, names.begin(), unit_style_name);
    const auto chosen = choice("Length type", unit_style_name(format.format), names);
    // `choice` returns a row number, so `names` must keep the order of `styles`.
    if (chosen) format.format = styles[*chosen];
}

void smallest_fraction(UnitFormat& format) {
    const auto fraction = [](std::uint32_t parts) { return message("1/{}", parts); };
    std::vector<std::string> fractions;
    for (std::uint32_t parts = 2; parts <= 256; parts *= 2) fractions.push_back(fraction(parts));
    const auto chosen = choice("Smallest fraction", fraction(format.denominator), fractions);
    // Undoes the doubling in the loop above: row 0 is 1/2, and row 3 gives 2u << 3 = 16, the row
    // "1/16". Change both together.
    if (chosen) format.denominator = 2u << *chosen;
}

void decimal_places(UnitFormat& format) {
    int places = static_cast<int>(format.precision);
    if (number("Decimal places", places, {.least = 0, .most = 8, .drag = 0.25})) {
        format.precision = static_cast<unsigned>(places);
    }
}

}  // namespace

void show_dialog(Frame& frame, DrawingUnits& units) {
    constexpr std::string_view all_units[]{"mm", "cm", "m", "in", "ft", "unitless"};
    const Modal modal("Drawing units");
    UnitFormat& format = units.format;
    {
        const Form form;
        length_type(format);
        // Read after `length_type`, so a new type swaps the next row at once. Engineering takes
        // decimal places, not fractions.
        const bool in_fractions =
            format.format == Style::Architectural || format.format == Style::Fractional;
        in_fractions ? smallest_fraction(format) : decimal_places(format);
        const auto unit = choice("Insertion units", format.unit, all_units);
        if (unit) format.unit = all_units[*unit];
        read_only_value("Sample", units::format_length(format, 15.5, format.precision));
    }
    toggle(message("Scale the drawing from {} to {}", units.unit_before, format.unit),
           units.converts, {.enabled = units.can_convert()});
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    frame.app.dialogs.close<DrawingUnits>();
    if (answer == Answer::Ok) drawing_units::apply(frame.app, units);
}

}  // namespace quv::ui
