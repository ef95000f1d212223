/*
 * Creates shapes and writes them as SVG elements. The functions at the end fill in the kind, the
 * geometry and the look of a shape. `svg` writes a list of shapes one after another: `form_of`
 * supplies the names of the tag and its attributes, `write_geometry` starts the element, and
 * `write` adds the look and closes it. Clip, EndClip and Fade take their own way, because they
 * don't draw an element of their own.
 */
#include "ui/icons/shapes.h"

#include <utility>

#include "base/numbers.h"
#include "base/text.h"

namespace quv::icons {
namespace {

// Tells which attributes hold the geometry of a shape. A shape's numbers are matched to names by
// index, and an empty name marks a number that isn't used, such as the fourth one of a circle.
struct Form {
    std::string_view tag;
    std::array<std::string_view, 4> numbers;
    std::string_view data;
};

Form form_of(Shape::Kind kind) {
    switch (kind) {
        case Shape::Line:
            return {"line", {"x1", "y1", "x2", "y2"}};
        case Shape::Circle:
            return {"circle", {"cx", "cy", "r"}};
        case Shape::Ellipse:
            return {"ellipse", {"cx", "cy", "rx", "ry"}};
        case Shape::Path:
            return {"path", {}, "d"};
        case Shape::Polygon:
            return {"polygon", {}, "points"};
        case Shape::Polyline:
            return {"polyline", {}, "points"};
        // Serves both Rect and Clip, whose area is a rectangle.
        default:
            return {"rect", {"x", "y", "width", "height"}};
    }
}

void write(std::string& out, std::string_view name, std::string_view value) {
    // An empty value leaves the attribute out, so the shape takes it from the surrounding element,
    // such as the fill='none' that `paint` sets for the whole document.
    if (!value.empty()) out += message(" {}='{}'", name, value);
}

void write_turn(std::string& out, const std::array<float, 3>& turn) {
    if (turn[0] == 0) return;
    write(out, "transform",
          message("rotate({} {} {})", format_shortest_single(turn[0]),
                  format_shortest_single(turn[1]), format_shortest_single(turn[2])));
}

// Leaves the tag open, so the caller can add more attributes and must write the "/>" itself.
void write_geometry(std::string& out, const Shape& shape) {
    const Form form = form_of(shape.kind);
    out += message("<{}", form.tag);
    for (std::size_t i = 0; i < form.numbers.size(); ++i) {
        if (!form.numbers[i].empty())
            write(out, form.numbers[i], format_shortest_single(shape.numbers[i]));
    }
    write(out, form.data, shape.data);
}

void write(std::string& out, const Shape& shape) {
    const Look& look = shape.look;
    if (shape.kind == Shape::EndClip) {
        out += "</g>";
        return;
    }
    // Defines a gradient but draws nothing. It becomes visible through a shape that refers to its
    // id.
    if (shape.kind == Shape::Fade) {
        out += message(
            "<defs><linearGradient id='quv-grad'><stop stop-color='{}'/>"
            "<stop offset='1' stop-color='{}' stop-opacity='.08'/></linearGradient></defs>",
            look.fill, look.fill);
        return;
    }
    // Opens a group that the next EndClip closes. Without that partner, the elements wouldn't be
    // nested correctly.
    if (shape.kind == Shape::Clip) {
        out += "<clipPath id='h'>";
        write_geometry(out, shape);
        out += "/></clipPath><g clip-path='url(#h)'>";
        return;
    }
    write_geometry(out, shape);
    if (shape.kind == Shape::Ellipse) write_turn(out, look.turn);
    // The geometry of an ellipse already contains rx, and XML allows an attribute once per
    // element, so an ellipse must have no `corner`.
    write(out, "rx", look.corner);
    write(out, "fill", look.fill);
    write(out, "fill-opacity", look.opacity);
    write(out, "stroke", look.stroke);
    write(out, "stroke-width", look.width);
    write(out, "stroke-dasharray", look.dashes);
    write(out, "stroke-linecap", look.cap);
    if (shape.kind != Shape::Ellipse) write_turn(out, look.turn);
    out += "/>";
}

}  // namespace

std::string svg(const Shapes& shapes) {
    std::string out;
    for (const Shape& shape : shapes.all) write(out, shape);
    return out;
}

Shape svg_line(float x1, float y1, float x2, float y2, std::string_view color) {
    return {Shape::Line, {x1, y1, x2, y2}, {}, {.stroke = color}};
}
Shape svg_dashed_line(float x1, float y1, float x2, float y2, std::string_view color) {
    // Lengths are separated by a space, because `look_of` splits them there when it fits the icon
    // to pixels.
    return {Shape::Line, {x1, y1, x2, y2}, {}, {.stroke = color, .dashes = "2 2"}};
}
Shape svg_box(float x, float y, float width, float height, std::string_view color) {
    return {Shape::Rect, {x, y, width, height}, {}, {.stroke = color}};
}
Shape svg_circle(float x, float y, float radius, std::string_view color) {
    return {Shape::Circle, {x, y, radius}, {}, {.stroke = color}};
}
Shape svg_disc(float x, float y, float radius, std::string_view color) {
    return {Shape::Circle, {x, y, radius}, {}, {.fill = color}};
}
Shape svg_path(std::string data, std::string_view color) {
    return {Shape::Path, {}, std::move(data), {.stroke = color}};
}
Shape svg_filled_path(std::string data, std::string_view color) {
    return {Shape::Path, {}, std::move(data), {.fill = color}};
}
Shape svg_polygon(std::string points, std::string_view color) {
    return {Shape::Polygon, {}, std::move(points), {.stroke = color}};
}
Shape svg_filled_polygon(std::string points, std::string_view color) {
    return {Shape::Polygon, {}, std::move(points), {.fill = color}};
}
Shape svg_polyline(std::string points, std::string_view color) {
    return {Shape::Polyline, {}, std::move(points), {.stroke = color}};
}

// Centres a square of 3 units on the point: x = 12 gives a left edge at 10.5 and a right edge at
// 13.5.
Shape svg_dot(float x, float y) {
    return {Shape::Rect, {x - 1.5f, y - 1.5f, 3, 3}, {}, {.corner = ".6", .fill = accent}};
}
// Uses one colour twice: faintly for the area, since the opacity applies to the fill alone, and
// fully for the outline.
Shape svg_tinted_path(std::string data, std::string_view color) {
    return {Shape::Path, {}, std::move(data), {.fill = color, .opacity = ".14", .stroke = color}};
}
Shape svg_rect(float x, float y, float width, float height) {
    return {Shape::Rect,
            {x, y, width, height},
            {},
            {.corner = "1", .stroke = grey, .dashes = "2.2 2.2"}};
}

}  // namespace quv::icons
