#include "base/fonts/font_outline.h"

#include <algorithm>
#include <cmath>

namespace quv::fonts {
namespace {

using Point = Glyph::Point;

/// Largest distance between a curve and the lines that replace it, in text heights. This is half a
/// pixel for letters that are 500 pixels high.
constexpr float tolerance = 0.001f;
constexpr int most_sides = 32;

class Flattener {
  public:
    explicit Flattener(double scale) : scale_(scale) {}

    void move(const FT_Vector& to) { contours_.push_back({scaled(to)}); }
    void line(const FT_Vector& to) { contours_.back().push_back(scaled(to)); }

    void conic(const FT_Vector& control, const FT_Vector& to) {
        const Point a = contours_.back().back(), b = scaled(control), c = scaled(to);
        add_curve(bend(a, b, c) / 4, [=](float t) {
            const float s = 1 - t;
            return mix({a, b, c}, {s * s, 2 * s * t, t * t});
        });
    }

    void cubic(const FT_Vector& first, const FT_Vector& second, const FT_Vector& to) {
        const Point a = contours_.back().back(), b = scaled(first), c = scaled(second),
                    d = scaled(to);
        add_curve(std::max(bend(a, b, c), bend(b, c, d)) * 3 / 4, [=](float t) {
            const float s = 1 - t;
            return mix({a, b, c, d}, {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t});
        });
    }

    std::vector<std::vector<Point>> take() { return std::move(contours_); }

  private:
    Point scaled(const FT_Vector& v) const {
        return {static_cast<float>(v.x * scale_), static_cast<float>(v.y * scale_)};
    }
    static float bend(Point a, Point b, Point c) {
        return std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y);
    }
    template <std::size_t N>
    static Point mix(const Point (&points)[N], const float (&weights)[N]) {
        Point sum{0, 0};
        for (std::size_t i = 0; i < N; ++i) {
            sum.x += points[i].x * weights[i];
            sum.y += points[i].y * weights[i];
        }
        return sum;
    }
    /// Appends a curve as short lines. `at(t)` returns a point of the curve for t from 0 to 1.
    /// `height` is the largest distance between the curve and its chord. With twice as many lines,
    /// this distance becomes a quarter. So the number of lines is the square root of height /
    /// tolerance.
    template <class Curve>
    void add_curve(float height, const Curve& at) {
        const int sides =
            std::clamp(static_cast<int>(std::ceil(std::sqrt(height / tolerance))), 1, most_sides);
        for (int i = 1; i <= sides; ++i) {
            contours_.back().push_back(at(static_cast<float>(i) / static_cast<float>(sides)));
        }
    }

    double scale_;
    std::vector<std::vector<Point>> contours_;
};

}  // namespace

std::vector<std::vector<Point>> flatten(FT_Outline& outline, double scale) {
    Flattener flattener(scale);
    draw(outline, flattener);
    std::vector<std::vector<Point>> contours = flattener.take();
    // Contours are closed anyway, so the last point is dropped if it equals the first.
    for (auto& contour : contours) {
        const Point first = contour.front(), last = contour.back();
        if (contour.size() > 1 && first.x == last.x && first.y == last.y) contour.pop_back();
    }
    std::erase_if(contours, [](const auto& contour) { return contour.size() < 3; });
    return contours;
}

}  // namespace quv::fonts
