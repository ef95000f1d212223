#include <algorithm>

#include "base/fonts.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "display/tess/tess.h"

// How much room texts take.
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
    const double width = std::max(widest_line(font, text, height), 0.3 * height);
    const double left = align == TextAlign::Left     ? 0
                        : align == TextAlign::Center ? -0.5 * width
                                                     : -width;
    const auto more_lines = static_cast<double>(std::count(text.begin(), text.end(), '\n'));
    const double bottom = -Text::line_pitch * height * more_lines;
    const P along = at_angle(rotation), up = left_of(along);
    const auto corner = [&](double x, double y) { return p + along * x + up * y; };
    return {corner(left, bottom), corner(left + width, bottom), corner(left + width, height),
            corner(left, height)};
}

std::string wrap_to_width(std::string_view text, double height, double width) {
    if (!(width > 0)) return std::string(text);
    std::vector<std::string> lines;
    for (std::string_view paragraph : split(text, '\n')) {
        std::string line;
        for (const std::string_view word : split(paragraph, ' ')) {
            if (word.empty()) continue;
            if (line.empty()) {
                line = word;
                continue;
            }
            std::string longer = line + ' ' + std::string(word);
            std::string_view measured = longer;
            if (measured.ends_with('\r')) measured.remove_suffix(1);
            const double needed = fonts::line_width(fonts::default_family, measured, height);
            if (width < std::max(needed, 0.3 * height)) {
                lines.push_back(std::move(line));
                line = word;
            } else {
                line = std::move(longer);
            }
        }
        lines.push_back(std::move(line));
    }
    return join(lines, "\n");
}

}  // namespace quv::text
