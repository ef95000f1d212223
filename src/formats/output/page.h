#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "base/shared.h"
#include "display/hatch/hatch.h"
#include "model/geom_kinds.h"

// What lands on sheets of paper, as plain values: made by `sheet.h`, read by
// whatever writes or paints it. Millimetres from the lower left corner, y upwards.
namespace quv {

struct PlotOptions {
    double lw_mul = 1;    // of all line widths
    double lt_scale = 1;  // of all dashes
    bool mono = false;
};

/// Neighbours in the list of a group's points.
struct PointRange {
    std::size_t first = 0, count = 0;
};

/// An open polyline with round ends and joins.
struct PlotStroke {
    PointRange points;
    double lt_scale = 1;
    double width = 0;
    ColorWord color = 0;
    std::uint8_t dash = 0;  // row of the linetype table, 0 continuous
    double start = 0;       // how far the line has come in its dashes and gaps
};

/// Triangles of one object in one colour, all turned counter-clockwise. Filled one
/// by one they would leave bright scratches along their common sides.
struct PlotFill {
    PointRange corners;
    ColorWord color = 0;
};

struct PlotText {
    P p;  // on the first baseline
    SharedText text, font;
    double height = 0, rotation = 0;
    ColorWord color = 0;
    TextAlign align = TextAlign::Left;
};

/// An area whose colours change. All of them have one alpha.
struct PlotGradient {
    std::vector<PointRange> loops;  // what they go around more often one way than the other
    hatch::ColorRamp colors;

    unsigned alpha() const { return colors.colors.front() >> 24; }
};

using PlotItem = std::variant<PlotStroke, PlotFill, PlotText, PlotGradient>;

struct PlotGroup {
    std::optional<BBox> clip;
    std::vector<P> clip_polygon;  // empty: none
    std::vector<P> points;        // of all strokes and fills
    std::vector<PlotItem> items;  // later ones cover earlier ones
    /// Hatches with more strokes than one plot has room for are plain fills here.
    bool has_simple_hatches = false;
};

struct PlotPage {
    std::vector<PlotGroup> groups;
    double width = 0, height = 0;

    bool has_simple_hatches() const {
        return std::ranges::any_of(groups, &PlotGroup::has_simple_hatches);
    }
};

}  // namespace quv
