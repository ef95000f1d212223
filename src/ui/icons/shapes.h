#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// The shapes of which icons consist, as plain values. Their coordinates are units in a square of 24
// by 24 units, with the origin at the upper left. Each shape stands for an SVG element.
namespace quv::icons {

/// Colours of the icons. They are the same in all themes.
inline constexpr std::string_view line = "#d8dee6";    // outlines, and objects that exist already
inline constexpr std::string_view accent = "#4fb0f0";  // parts that the tool adds or changes
inline constexpr std::string_view yellow = "#f2c14e";  // pencils, locks, light and marks
inline constexpr std::string_view grey = "#7b8794";    // muted or inactive parts
inline constexpr std::string_view green = "#6fcf7a";   // check marks, and what is repaired
inline constexpr std::string_view red = "#ef5a50";     // what is deleted or switched off

/// The SVG attributes that say how a shape is painted. Texts such as ".6" go into the SVG file
/// unchanged. Attributes with an empty text are left out.
struct Look {
    std::string corner = {};  // radius of a rectangle's corners
    std::string_view fill = {}, opacity = {};
    std::string_view stroke = "none";
    std::string width = {}, dashes = {};
    std::string_view cap = {};
    std::array<float, 3> turn{};  // angle in degrees, and the point to rotate about
};

struct Shape {
    enum Kind : std::uint8_t {
        Line,      // `numbers` has both ends
        Rect,      // `numbers` has x, y, width, height
        Circle,    // `numbers` has the centre and the radius
        Ellipse,   // `numbers` has the centre and both radii
        Path,      // `data` has SVG path data
        Polygon,   // `data` has the vertices
        Polyline,  // `data` has the vertices
        Clip,      // until EndClip, shapes are cut off at the rectangle in `numbers`
        EndClip,
        Fade,  // defines a colour that fades to the right
    } kind;
    std::array<float, 4> numbers{};
    std::string data = {};
    Look look = {};
};

/// A list of shapes in the order in which they are drawn. Several lists in braces become one list.
struct Shapes {
    std::vector<Shape> all;

    Shapes() = default;
    Shapes(Shape shape) { all.push_back(std::move(shape)); }
    Shapes(std::initializer_list<Shapes> parts) {
        for (const Shapes& part : parts) all.insert(all.end(), part.all.begin(), part.all.end());
    }
};

std::string svg(const Shapes& shapes);

Shape svg_line(float x1, float y1, float x2, float y2, std::string_view color);
Shape svg_dashed_line(float x1, float y1, float x2, float y2, std::string_view color);
Shape svg_box(float x, float y, float width, float height, std::string_view color);
Shape svg_circle(float x, float y, float radius, std::string_view color);
Shape svg_disc(float x, float y, float radius, std::string_view color);
Shape svg_path(std::string data, std::string_view color);
Shape svg_filled_path(std::string data, std::string_view color);
Shape svg_polygon(std::string points, std::string_view color);
Shape svg_filled_polygon(std::string points, std::string_view color);
Shape svg_polyline(std::string points, std::string_view color);

/// Returns a small filled square, which stands for a grip.
Shape svg_dot(float x, float y);
/// Returns an outline whose area has a light tint of the same colour.
Shape svg_tinted_path(std::string data, std::string_view color);
/// Returns a dashed rectangle.
Shape svg_rect(float x, float y, float width, float height);

}  // namespace quv::icons
