/*
 * Builds the parts that icons share, from coordinates in units of the 24 by 24 square. Functions
 * with a position add it to fixed offsets, and `data` writes the resulting numbers into the text
 * of a path or a list of points. Others, such as `folder` and `gear`, have a fixed place. Where a
 * part consists of several shapes, they are listed in the order of painting.
 */
#include "ui/icons/parts.h"

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"

namespace quv::icons {
namespace {

constexpr float radians = 0.017453292f;
constexpr auto glass = "M9 17V14.5A6.5 6.5 0 1 1 15 14.5V17Z";

/// Fills the placeholders of a text such as "M{} {}" with coordinates.
template <class... Numbers>
std::string data(std::string_view pattern, Numbers... numbers) {
    return message(pattern, format_shortest_single(numbers)...);
}

}  // namespace

// Goes back from the tip by `length` against the direction, then to both sides by `half_width`. At
// angle 0, the other two corners are x - 4, y + 1.8 and x - 4, y - 1.8.
Shape svg_arrowhead(float x, float y, float angle, std::string_view color) {
    constexpr float length = 4, half_width = 1.8f;
    const float c = std::cos(angle * radians), s = std::sin(angle * radians);
    return svg_filled_polygon(
        data("{},{} {},{} {},{}", x, y,                                         //
             x - length * c - half_width * s, y - length * s + half_width * c,  //
             x - length * c + half_width * s, y - length * s - half_width * c),
        color);
}

// The shackle rises from x + 1 and arches over to x + 7. A closed lock gets a second leg down to
// the body, while an open one ends in the air. The body comes last and covers the feet of the
// shackle. With y = 6, the lock reaches from 0 to 12.5.
Shapes svg_lock(float x, float y, bool open) {
    std::string shackle = data("M{} {} V{} A3 3 0 0 1 {} {}", x + 1, y, y - 3, x + 7, y - 3);
    if (!open) shackle += data(" V{}", y);
    return {svg_path(shackle, yellow),
            Shape{Shape::Rect, {x - 0.5f, y, 9, 6.5f}, {}, {.fill = yellow}}};
}

Shapes svg_block_glyph(float x, float y, float scale) {
    const float s = scale;
    return {svg_box(x, y, 12 * s, 12 * s, line), svg_circle(x + 6 * s, y + 6 * s, 3.2f * s, accent),
            svg_line(x + 2 * s, y + 10 * s, x + 10 * s, y + 2 * s, accent)};
}

// The lower sheets show just their front edges, each 4 units below the sheet above it. The top
// sheet is an outline, so it wouldn't hide complete sheets behind it.
Shapes svg_layer_stack(std::string_view top, std::string_view lower) {
    return {svg_polyline("3,13 12,17 21,13", lower), svg_polyline("3,17 12,21 21,17", lower),
            svg_polygon("12,4 21,8.5 12,13 3,8.5", top)};
}

// The extension lines reach from y - 3 to y + 7, so `y` has to be from 3 to 17 to stay inside the
// square. The arrowheads cover the ends of the dimension line.
Shapes svg_dimension(float y) {
    return {svg_line(3, y + 7, 3, y - 3, line), svg_line(21, y + 7, 21, y - 3, line),
            svg_line(4, y, 20, y, accent), svg_arrowhead(3, y, 180, accent),
            svg_arrowhead(21, y, 0, accent)};
}

Shapes svg_sheet(float x, float width) {
    return {svg_box(x, 3, width, 18, line), svg_line(x, 17, x + width, 17, grey)};
}

// The point is at x, y + 9. The relative steps go up to the right from there, so the pencil fills
// 9 by 9 units.
Shape svg_pencil(float x, float y) {
    return svg_path(data("M{} {} l2 -0.6 l7 -7 l-1.4 -1.4 l-7 7 z", x, y + 9), yellow);
}

Shape svg_letter_a(float x, float y, float scale) {
    const float s = scale;
    return svg_path(data("M{} {} L{} {} L{} {} M{} {} H{}", x, y + 16 * s, x + 6 * s, y, x + 12 * s,
                         y + 16 * s, x + 2.4f * s, y + 10 * s, x + 9.6f * s),
                    accent);
}

Shape svg_document(float x, float y, std::string_view color) {
    return svg_path(data("M{} {} h8 l4 4 v12 h-12 z M{} {} v4 h4", x, y, x + 8, y), color);
}

Shapes svg_magnifier(float x, float y, std::string_view color) {
    // The handle starts 3.6 units right and down from the centre. That is a distance of about 5.1,
    // just outside the circle's radius of 5.
    return {svg_circle(x, y, 5, color), svg_line(x + 3.6f, y + 3.6f, x + 8, y + 8, color)};
}

Shapes svg_dot_grid(int first, int end) {
    Shapes dots;
    for (int i = first; i < end; ++i) {
        // The index counts row by row: dot 5 is in column 2 of row 1, at 18,12.
        dots.all.push_back(svg_disc(static_cast<float>(i % 3 * 6 + 6),
                                    static_cast<float>(i / 3 * 6 + 6), 1.3f, line));
    }
    return dots;
}

Shapes svg_ring_dots(int first, int end) {
    Shapes dots;
    for (int i = first; i < end; ++i) {
        // Circles are 72 degrees apart. The -90 puts circle 0 at the top, at 12,5.
        const float angle = static_cast<float>(i * 72 - 90) * radians;
        dots.all.push_back(svg_circle(std::cos(angle) * 7 + 12, std::sin(angle) * 7 + 12, 2,
                                      i == 0 ? line : accent));
    }
    return dots;
}

Shapes svg_square_grid(int first_row, int end_row) {
    Shapes squares;
    for (int row = first_row; row < end_row; ++row) {
        for (int column = 0; column < 3; ++column) {
            squares.all.push_back(
                {Shape::Rect,
                 {static_cast<float>(7 * column + 3), static_cast<float>(9 * row + 5), 4, 4},
                 {},
                 {.corner = ".6", .stroke = row == 0 && column == 0 ? line : accent}});
        }
    }
    return squares;
}

Shape tick(float x, float y) {
    return svg_polyline(data("{},{} {},{} {},{}", x, y + 3, x + 3, y + 6, x + 9, y), green);
}

Shapes cross(float x, float y, float side, std::string_view color) {
    return {svg_line(x, y, x + side, y + side, color), svg_line(x + side, y, x, y + side, color)};
}

Shapes snowflake(float x, float y, float radius) {
    // The factors 0.875 and 0.5 tilt two of the lines by about 30 degrees and keep them nearly as
    // long as the vertical one, so the six arms are evenly spread.
    const float across = radius * 0.875f, up = radius / 2;
    return {svg_line(x, y - radius, x, y + radius, accent),
            svg_line(x - across, y - up, x + across, y + up, accent),
            svg_line(x - across, y + up, x + across, y - up, accent)};
}

Shape folder() { return svg_path("M3 20V5H9L11 8H21V20Z", line); }

Shape funnel(float x, float y) {
    return svg_filled_polygon(data("{},{} {},{} {},{} {},{} {},{} {},{}", x, y, x + 9, y, x + 6,
                                   y + 4, x + 6, y + 9, x + 3, y + 9, x + 3, y + 4),
                              accent);
}

Shapes gear() {
    return {svg_circle(12, 12, 3, line),
            svg_path("M10 3H14L15 6L18 5L20 8L18 11V13L20 16L18 19L15 18L14 21H10L9 18L6 19L4 "
                     "16L6 13V11L4 8L6 5L9 6Z",
                     line)};
}

// The outline of the board stays open from x = 8 to 16 at the top, where the clip sits.
Shapes clipboard() { return svg_path("M8 4H4V21H20V4H16M8 2H16V6H8Z", line); }

Shapes bulb(std::string_view light) {
    return {svg_filled_path(glass, light), svg_box(9, 18.5f, 6, 2.5f, line)};
}
Shapes dark_bulb() { return {svg_path(glass, grey), svg_box(9, 18.5f, 6, 2.5f, grey)}; }

}  // namespace quv::icons
