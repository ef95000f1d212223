#include "ui/toolkit/window_icon.h"

#include <algorithm>
#include <cmath>

#include "model/point.h"
#include "ui/toolkit/theme.h"

namespace quv::ui {
namespace {

/// Returns how much of a pixel a shape covers, from 0 to 1. `distance` is the distance between the
/// pixel's centre and the edge of the shape. It is negative if the centre lies inside the shape.
double covered(double distance, double pixel) {
    return std::clamp(0.5 - distance / pixel, 0.0, 1.0);
}

/// Returns the distance of a point from a square with round corners, negative inside.
double to_tile(P p) {
    constexpr double half = 0.5, corner = 0.2;
    const P beyond{std::max(std::abs(p.x) - half + corner, 0.0),
                   std::max(std::abs(p.y) - half + corner, 0.0)};
    return length(beyond) - corner;
}

double to_segment(P p, P a, P b) {
    const double t = std::clamp(dot(p - a, b - a) / dot(b - a, b - a), 0.0, 1.0);
    return distance(p, a + (b - a) * t);
}

}  // namespace

platform::WindowOptions::Icon window_icon(int size) {
    constexpr double pen = 0.045, radius = 0.24;
    const P middle{-0.04, 0.04};
    const P touch = middle + at_angle(-pi / 4) * radius, along = at_angle(pi / 4) * 0.36;
    platform::WindowOptions::Icon icon{size, {}};
    const auto put = [&](Rgba color, double alpha) {
        for (int shift : {0, 8, 16})
            icon.rgba.push_back(static_cast<std::uint8_t>(color >> shift & 255));
        icon.rgba.push_back(static_cast<std::uint8_t>(std::lround(alpha * 255)));
    };
    const auto mix = [](Rgba below, Rgba above, double share) {
        Rgba mixed = 0;
        for (int shift : {0, 8, 16}) {
            const double from = below >> shift & 255, to = above >> shift & 255;
            mixed |= static_cast<Rgba>(std::lround(from + (to - from) * share)) << shift;
        }
        return mixed;
    };
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            const P p{(column + 0.5) / size - 0.5, 0.5 - (row + 0.5) / size};
            const double pixel = 1.0 / size;
            const double circle = std::abs(distance(p, middle) - radius) - pen;
            const double tangent = to_segment(p, touch - along, touch + along) - pen;
            Rgba color = mix(theme::strip, theme::text, covered(circle, pixel));
            color = mix(color, theme::accent, covered(tangent, pixel));
            put(color, covered(to_tile(p), pixel));
        }
    }
    return icon;
}

}  // namespace quv::ui
