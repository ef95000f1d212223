#pragma once

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "model/geometry/geom.h"

namespace quv::ui {

/// Tells the white parts of the canvas from the dark ones, so that overlays can be drawn in colours
/// that stand out. The canvas is dark, except for the white paper of a layout and the viewport that
/// is being edited, which is white as well.
class LightAreas {
  public:
    using Outline = std::vector<P>;  // a polygon in screen coordinates
    /// `paper` and `viewport` are the outlines of the white parts of the canvas: the paper of a
    /// layout, and the viewport that is being edited. Each of them may be empty.
    explicit LightAreas(Outline paper = {}, Outline viewport = {})
        : light_{std::move(paper), std::move(viewport)} {}

    bool is_light(P at) const {
        return std::ranges::any_of(
            light_, [at](const Outline& part) { return geom::point_in_polygon(part, at); });
    }

    /// Cuts a line where it passes from a white part of the canvas to a dark one, or back. Calls
    /// `use(from, to, is_light)` for each piece of the line. `from` and `to` count from 0 at the
    /// beginning of the line to 1 at its end.
    template <class Use>
    void each_piece(P a, P b, const Use& use) const {
        const std::vector<float> cuts = crossings(a, b);
        const auto is_light_between = [&](float from, float to) {
            return is_light(a + (b - a) * ((double{from} + to) / 2));
        };
        float start = 0;
        bool light = is_light_between(0, cuts.empty() ? 1 : cuts[0]);
        for (std::size_t i = 0; i < cuts.size(); ++i) {
            const float next = i + 1 < cuts.size() ? cuts[i + 1] : 1;
            if (is_light_between(cuts[i], next) == light) continue;
            use(start, cuts[i], light);
            start = cuts[i];
            light = !light;
        }
        use(start, 1.0f, light);
    }

  private:
    /// Returns where a line crosses the edges of the white parts of the canvas, such as the paper
    /// of a layout. The results are fractions of the line's length: 0 is the beginning of the line,
    /// and 1 is its end.
    std::vector<float> crossings(P a, P b) const {
        std::vector<float> shares;
        for (const Outline& part : light_) {
            for (std::size_t i = 0; i < part.size(); ++i) {
                const P from = part[i], edge = part[(i + 1) % part.size()] - from;
                const bool starts_left = cross(b - a, from - a) > 0;
                if (starts_left == (cross(b - a, from + edge - a) > 0)) continue;
                const double share = cross(from - a, edge) / cross(b - a, edge);
                if (share > 0 && share < 1) shares.push_back(static_cast<float>(share));
            }
        }
        std::ranges::sort(shares);
        return shares;
    }

    std::array<Outline, 2> light_;
};

}  // namespace quv::ui
