/*
 * Finds the rectangle that a rotated text of one or more lines covers, from its widest line and
 * its number of line breaks.
 */
#include <algorithm>

#include "base/fonts/fonts.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "display/tess/tess.h"

// Measures how much room texts take.
namespace quv::text {

double widest_line(std::string_view font, std::string_view text, double height) {
    double width = 0;
    for (const std::string_view line : split(text, '\n')) {
        width = std::max(width, fonts::line_width(font, line, height));
    }
    return width;
}

std::array<P, 4> rotated_box(std::string_view font, P p, double height, double rotation,
                             std::string_view text, TextAlign align) {
    // The minimum keeps the box from shrinking to a line if the text has no width: at height 10,
    // the box is at least 3 wide.
    const double width = std::max(widest_line(font, text, height), 0.3 * height);
    const double left = align == TextAlign::Left     ? 0
                        : align == TextAlign::Center ? -0.5 * width
                                                     : -width;
    const auto more_lines = static_cast<double>(std::count(text.begin(), text.end(), '\n'));
    // The first line reaches from 0 up to `height`, and each line break lowers the bottom by one
    // pitch.
    const double bottom = -Text::line_pitch * height * more_lines;
    const P along = at_angle(rotation), up = left_of(along);
    const auto corner = [&](double x, double y) { return p + along * x + up * y; };
    return {corner(left, bottom), corner(left + width, bottom), corner(left + width, height),
            corner(left, height)};
}

}  // namespace quv::text
