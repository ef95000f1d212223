#pragma once

#include <algorithm>
#include <vector>

#include "display/scene/scene.h"
#include "model/geometry/geom.h"

namespace quv {

/// Collects the colours that are painted on one point of a drawing, in the order of painting. So a
/// test can tell which colour is visible there.
class Spot {
  public:
    explicit Spot(P at) : at_(at) {}

    void area(P a, P b, P c, ColorWord color) {
        const P corners[]{a, b, c};
        if (geom::point_in_polygon(corners, at_)) paint(color, Kind::Area);
    }
    void line(P a, P b, ColorWord color) {
        constexpr double width = 1e-3;
        if (geom::distance_to_segment(at_, a, b) < width) paint(color, Kind::Line);
    }
    void text(const TextLabel& label) {
        const auto frame = text::rotated_box(label.font.view(), label.p, label.height,
                                             label.rotation, label.text.view(), label.align);
        if (geom::point_in_polygon(frame, at_)) paint(label.color, Kind::Text);
    }
    /// Returns the uppermost colour, which is the visible one.
    ColorWord color() const { return seen_.empty() ? 0 : seen_.back().color; }
    /// Whether two points look the same. If several lines, or several texts, lie directly on each
    /// other, their order doesn't matter.
    friend bool operator==(const Spot& a, const Spot& b) { return a.sorted() == b.sorted(); }

  private:
    enum class Kind : std::uint8_t { Area, Line, Text };
    struct Layer {
        std::size_t run;
        ColorWord color;
        Kind kind;
        friend auto operator<=>(const Layer&, const Layer&) = default;
    };
    /// Paints a colour above all others. An opaque area removes the colours below it.
    void paint(ColorWord color, Kind kind) {
        if (color >> 24 == 255 && kind == Kind::Area) seen_.clear();
        const bool goes_on = !seen_.empty() && kind != Kind::Area && seen_.back().kind == kind;
        const std::size_t run = seen_.empty() ? 0 : seen_.back().run + !goes_on;
        seen_.push_back({run, color, kind});
    }
    std::vector<Layer> sorted() const {
        std::vector<Layer> all = seen_;
        std::ranges::sort(all);
        return all;
    }

    P at_;
    std::vector<Layer> seen_;
};

/// The colour by which tests recognise wipeouts.
constexpr ColorWord ground = 0xFFFFFFFF;

/// Returns the colours that a window paints on one point of a drawing.
inline Spot seen_in_window(const Scene& scene, const Document& document, P at,
                           DisplayToggles toggles = {}) {
    using Layer = SceneChunk::Layer;
    std::vector<std::pair<const SceneChunk*, Layer>> steps;
    for (const SceneChunk& chunk : scene.chunks()) {
        if (!chunk.bounds.grown(0.01).contains(at)) continue;  // 0.01 is room for wide lines
        for (const Layer layer : {Layer::Fills, Layer::Styled, Layer::Lines, Layer::Texts})
            steps.emplace_back(&chunk, layer);
    }
    std::ranges::stable_sort(steps, {},
                             [](const auto& step) { return step.first->painted_at(step.second); });
    Spot spot(at);
    for (const auto& [chunk, layer] : steps) {
        const auto place = [&](const PlainVertex& v) { return chunk->origin + P{v.x, v.y}; };
        const auto &fills = *chunk->fills, &lines = *chunk->plain_lines;
        for (std::size_t i = 0; layer == Layer::Fills && i < fills.size(); i += 3) {
            const bool is_mask = fills[i].adaptive() == 3;
            spot.area(place(fills[i]), place(fills[i + 1]), place(fills[i + 2]),
                      is_mask ? ground : fills[i].color);
        }
        for (std::size_t i = 0; layer == Layer::Lines && i < lines.size(); i += 2)
            spot.line(place(lines[i]), place(lines[i + 1]), lines[i].color);
        if (layer != Layer::Texts) continue;
        for (const TextLabel& label : scene.labels(*chunk, document, toggles)) spot.text(label);
    }
    return spot;
}

}  // namespace quv
