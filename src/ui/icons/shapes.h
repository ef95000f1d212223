#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// What icons are drawn with: shapes as plain values, in a square of 24 units with
// the origin at the upper left. They are SVG, so each is named after what it writes.
namespace quv::icons {

/// No theme changes them.
inline constexpr std::string_view line = "#d8dee6";    // outlines, what is there already
inline constexpr std::string_view accent = "#4fb0f0";  // what the tool makes or acts on
inline constexpr std::string_view yellow = "#f2c14e";  // pencils, locks, light, marks
inline constexpr std::string_view grey = "#7b8794";    // what is muted or inactive
inline constexpr std::string_view green = "#6fcf7a";   // ticks, and what is made good again
inline constexpr std::string_view red = "#ef5a50";     // what is deleted or switched off

/// How a shape is painted; what is empty isn't written. Numbers stand here as they
/// are written: ".6" isn't "0.6".
struct Look {
    std::string corner = {};  // the radius of a rectangle's corners
    std::string_view fill = {}, opacity = {};
    std::string_view stroke = "none";
    std::string width = {}, dashes = {};
    std::string_view cap = {};
    std::array<float, 3> turn{};  // an angle, and what it is turned about
};

struct Shape {
    enum Kind : std::uint8_t {
        Line,      // from, to
        Rect,      // corner, width, height
        Circle,    // middle, radius
        Ellipse,   // middle, both radii
        Path,      // data
        Polygon,   // data
        Polyline,  // data
        Clip,      // corner, width, height: what follows is seen only there
        EndClip,
        Fade,  // defines a colour that fades to the right
    } kind;
    std::array<float, 4> numbers{};
    std::string data = {};
    Look look = {};
};

/// Shapes in the order in which they are drawn; a list of them is one again.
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

/// A grip.
Shape svg_dot(float x, float y);
/// An outline with a touch of its colour inside.
Shape svg_tinted_path(std::string data, std::string_view color);
/// A dashed frame.
Shape svg_rect(float x, float y, float width, float height);

}  // namespace quv::icons
