/*
 * Converts an icon from its grid of 24 by 24 units to pixels in two passes. The constructor of
 * Fitting first collects the straight edges of the shapes on two axes, one for x and one for y,
 * and then settles both. After that, `fitted` sends the coordinates of each shape through the same
 * axes, so edges that shapes share stay together. Widths, corners and dashes don't lie on an axis,
 * and `look_of` scales them separately.
 */
#include "ui/icons/fit.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/icons/axis.h"
#include "ui/icons/path.h"

namespace quv::icons {
namespace {

constexpr float pen_width = 1.65f;  // width of lines that set none, in 24ths of the icon's width

float number_in(std::string_view text, float otherwise = 0) {
    return static_cast<float>(parse_number(text).value_or(otherwise));
}

class Fitting {
  public:
    // `scale_` has to be set before the loop, because `note_edges` asks `pen_of` for line widths
    // in pixels.
    Fitting(const Shapes& shapes, int side) : scale_(static_cast<float>(side) / 24) {
        for (const Shape& shape : shapes.all) note_edges(shape);
        x_.settle(scale_);
        y_.settle(scale_);
    }

    Shape fitted(const Shape& shape) const;

  private:
    /// Returns the width of a shape's lines in whole pixels; 0 if the shape is only filled.
    int pen_of(const Shape& shape) const {
        if (shape.look.stroke == "none") return 0;
        const float width = number_in(shape.look.width, pen_width);
        // A line keeps at least one pixel, so it can't vanish in a small icon. With the default
        // width, side 16 gives 1.65 * 16 / 24 = 1.1, so 1 pixel; side 24 gives 1.65, so 2 pixels.
        return std::max(1, static_cast<int>(std::lround(width * scale_)));
    }
    void note_edges(const Shape& shape);
    std::vector<PathStep> moved(std::vector<PathStep> path) const;
    Look look_of(const Shape& shape) const;
    float radius_of(const Shape& circle) const;

    float scale_;
    Axis x_, y_;
};

std::vector<PathStep> path_of(const Shape& shape) {
    if (shape.kind == Shape::Path) return read_path(shape.data);
    return read_points(shape.data, shape.kind == Shape::Polygon);
}

void Fitting::note_edges(const Shape& shape) {
    const auto& [a, b, c, d] = shape.numbers;
    const int pen = pen_of(shape);
    // The sides of a rotated shape are generally slanted and can't follow whole pixels, so it adds
    // no edges.
    if (shape.look.turn[0] != 0) return;
    switch (shape.kind) {
        case Shape::Line:
            if (a == c) x_.add(a, pen);
            if (b == d) y_.add(b, pen);
            return;
        case Shape::Rect:
            for (float x : {a, a + c}) x_.add(x, pen);
            for (float y : {b, b + d}) y_.add(y, pen);
            return;
        case Shape::Circle:
            for (float side : {-c, c}) {
                x_.add(a + side, pen);
                y_.add(b + side, pen);
            }
            return;
        case Shape::Path:
        case Shape::Polygon:
        case Shape::Polyline:
            break;
        default:
            return;
    }
    const std::vector<PathStep> path = path_of(shape);
    float x = 0, y = 0, start_x = 0, start_y = 0;
    for (const PathStep& step : path) {
        const std::size_t count = count_of(step.command);
        const float to_x = count ? step.numbers[count - 2] : start_x;
        const float to_y = count ? step.numbers[count - 1] : start_y;
        if (step.command == 'M') {
            start_x = to_x;
            start_y = to_y;
        } else if (step.command == 'L' || step.command == 'Z') {
            // A segment counts if it is vertical or horizontal. The second comparison leaves out
            // segments of zero length. Curves add no edges and just carry the current point
            // forward.
            if (x == to_x && y != to_y) x_.add(x, pen);
            if (y == to_y && x != to_x) y_.add(y, pen);
        }
        x = to_x;
        y = to_y;
    }
}

std::vector<PathStep> Fitting::moved(std::vector<PathStep> path) const {
    float x = 0, y = 0;
    for (PathStep& step : path) {
        const std::size_t count = count_of(step.command);
        if (count == 0) continue;
        const float to_x = step.numbers[count - 2], to_y = step.numbers[count - 1];
        // The first five numbers of an arc are its radii, rotation and flags. Its end point, at 5
        // and 6, is the part that has a position.
        for (std::size_t i = step.command == 'A' ? 5 : 0; i < count; i += 2) {
            step.numbers[i] = x_(step.numbers[i]);
            step.numbers[i + 1] = y_(step.numbers[i + 1]);
        }
        // Moving the ends of an arc changes their distance from each other. The radii are
        // multiplied by the same factor.
        if (step.command == 'A') {
            // `x` and `y` are still in icon units here, so the factor also contains the scale: if
            // a chord of 8 units becomes 5 pixels, a radius of 4 becomes 2.5.
            const float chord = std::hypot(to_x - x, to_y - y);
            const float now = std::hypot(x_(to_x) - x_(x), y_(to_y) - y_(y));
            step.numbers[0] *= now / chord;
            step.numbers[1] *= now / chord;
        }
        x = to_x;
        y = to_y;
    }
    return path;
}

Look Fitting::look_of(const Shape& shape) const {
    Look look = shape.look;
    if (const int pen = pen_of(shape)) look.width = format_shortest_single(static_cast<float>(pen));
    if (!look.corner.empty()) look.corner = format_shortest_single(number_in(look.corner) * scale_);
    if (!look.dashes.empty()) {
        std::string dashes;
        for (std::string_view dash : split(look.dashes, ' ')) {
            const float length = number_in(dash);
            // Keeps short dashes visible. At side 16, a dash of 2 scales to 1.33 and rounds to 1,
            // but `least` raises it to 2. A dash below one unit has a `least` of 0.
            const float least = std::min(std::floor(length), 2.0f);
            dashes += format_shortest_single(std::max(std::round(length * scale_), least)) + " ";
        }
        dashes.pop_back();
        look.dashes = dashes;
        look.cap = "butt";  // round ends would fill the gaps between dashes
    }
    if (look.turn[0] != 0) look.turn = {look.turn[0], x_(look.turn[1]), y_(look.turn[2])};
    return look;
}

/// Returns the radius of a circle in pixels. The edges of icons are moved to whole pixels, which
/// could make a circle one pixel wider than high. So this function returns one radius for both
/// directions, and the circle stays round.
float Fitting::radius_of(const Shape& circle) const {
    const auto& [x, y, radius, unused] = circle.numbers;
    const float across = (x_(x + radius) - x_(x - radius)) / 2;
    const float down = (y_(y + radius) - y_(y - radius)) / 2;
    if (circle.look.stroke == "none") return std::max(across, down);  // a dot has to stay visible
    const float exact = radius * scale_;
    // Takes the candidate nearer to the unrounded radius. For a radius of 3.5 at side 16, `exact`
    // is 2.33; if `across` is 2.5 and `down` is 2, the result is 2.5.
    return std::abs(across - exact) < std::abs(down - exact) ? across : down;
}

Shape Fitting::fitted(const Shape& shape) const {
    Shape result{shape.kind, {}, {}, look_of(shape)};
    const auto& [a, b, c, d] = shape.numbers;
    switch (shape.kind) {
        case Shape::Line:
            result.numbers = {x_(a), y_(b), x_(c), y_(d)};
            if (!shape.look.dashes.empty()) {  // each dash covers whole pixels
                // Rounds the two coordinates along the line: both x if it is horizontal, otherwise
                // both y.
                for (int i : b == d ? std::array{0, 2} : std::array{1, 3})
                    result.numbers[i] = std::round(result.numbers[i]);
            }
            break;
        case Shape::Rect:
        case Shape::Clip:
            if (shape.look.turn[0] != 0) {  // the sides of a rotated rectangle are slanted
                const float width = c * scale_, height = d * scale_;
                result.numbers = {x_(a + c / 2) - width / 2, y_(b + d / 2) - height / 2, width,
                                  height};
            } else {
                // The size is the distance between moved edges. Scaling the width by itself could
                // put the right edge beside the place that the axis chose for it.
                result.numbers = {x_(a), y_(b), x_(a + c) - x_(a), y_(b + d) - y_(b)};
            }
            break;
        case Shape::Circle:
            result.numbers = {(x_(a + c) + x_(a - c)) / 2, (y_(b + c) + y_(b - c)) / 2,
                              radius_of(shape)};
            break;

        case Shape::Ellipse:
            result.numbers = {x_(a), y_(b), c * scale_, d * scale_};
            break;
        case Shape::Path:
        case Shape::Polygon:
        case Shape::Polyline:
            // The data now consists of path commands, which the `points` of an SVG polygon can't
            // hold, so the kind has to change as well.
            result.kind = Shape::Path;
            result.data = write_path(moved(path_of(shape)));
            break;
        case Shape::EndClip:
        case Shape::Fade:
            break;
    }
    return result;
}

}  // namespace

Shapes fit(const Shapes& shapes, int side) {
    const Fitting fitting(shapes, side);
    Shapes result;
    // The order must stay the same: later shapes cover earlier ones, and a Clip applies until its
    // EndClip.
    for (const Shape& shape : shapes.all) result.all.push_back(fitting.fitted(shape));
    return result;
}

}  // namespace quv::icons
