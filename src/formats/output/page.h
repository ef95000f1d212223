#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "base/shared.h"
#include "display/hatch/hatch.h"
#include "model/geom_kinds.h"

// A page: everything that a plot puts on a sheet of paper, as plain values. The functions in
// sheet.h make pages from drawings, and those in output.h turn pages into files and pictures.
// Coordinates are in millimetres, from the lower left corner of the paper.
namespace quv {

struct PlotOptions {
    double lw_mul = 1;    // factor for all line widths
    double lt_scale = 1;  // factor for all dashes
    bool mono = false;
};

/// A range in `PlotGroup::points`, the list with the points of all items of a group.
struct PointRange {
    std::size_t first = 0, count = 0;
};

/// An open polyline. Its ends and corners are round.
struct PlotStroke {
    PointRange points;
    double lt_scale = 1;
    double width = 0;
    ColorWord color = 0;
    std::uint8_t dash = 0;  // row of the linetype table; 0 is continuous
    double start = 0;       // where in the dash pattern the stroke begins, in millimetres
};

/// Triangles of one object in one colour, with their corners in counter-clockwise order. They must
/// be filled together as one path. If each were filled by itself, bright lines would show between
/// neighbours.
struct PlotFill {
    PointRange corners;
    ColorWord color = 0;
};

struct PlotText {
    P p;  // left end, middle or right end of the first baseline
    SharedText text, font;
    double height = 0, rotation = 0;
    ColorWord color = 0;
    TextAlign align = TextAlign::Left;
};

/// An area that is filled with a gradient. All colours of the gradient have the same alpha.
struct PlotGradient {
    std::vector<PointRange> loops;  // outlines of the area, to be filled by the non-zero rule
    hatch::ColorRamp colors;

    unsigned alpha() const { return colors.colors.front() >> 24; }
};

using PlotItem = std::variant<PlotStroke, PlotFill, PlotText, PlotGradient>;

struct PlotGroup {
    std::optional<BBox> clip;
    std::vector<P> clip_polygon;  // if not empty, the items are cut off at it
    std::vector<P> points;        // vertices of all items
    std::vector<PlotItem> items;  // in the order in which they are painted
    /// Whether hatches are plain fills here, because their patterns have more strokes than one plot
    /// may draw.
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
