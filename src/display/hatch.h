#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "display/sink.h"
#include "model/geom_kinds.h"

// Hatch areas, patterns and fills.
namespace quv::hatch {

using Loop = std::vector<P>;

/// Loops of a hatch by how they lie inside one another: each area is an outer
/// loop and the islands directly inside it.
struct Area {
    std::size_t outer;
    std::vector<std::size_t> islands;
};
std::vector<Area> nest_loops(std::span<const Loop> loops);
double net_area(std::span<const Loop> loops);
/// By the even-odd rule over all loops.
bool point_in_loops(std::span<const Loop> loops, P point);

struct Triangle {
    P a, b, c;
};
/// Fills loops by the even-odd rule. Bears touching holes, repeated points and
/// crossing loops; never throws and always ends.
std::vector<Triangle> triangulate_fill(std::span<const Loop> loops);

/// One family of parallel lines of a pattern, in pattern units.
struct PatternLine {
    double angle;  // degrees
    P origin;
    P offset;                    // along and across the line, to its neighbour
    std::vector<double> dashes;  // positive drawn, negative left out, 0 a dot
};
struct Pattern {
    std::string name;
    std::string description;
    std::vector<PatternLine> lines;
};
const std::vector<Pattern>& patterns();
/// By name, ASCII letters without regard to case; null when there is none.
const Pattern* find_pattern(std::string_view name);

/// Draws a hatch: background, fill or pattern lines. `show_transparency` says
/// whether the hatch's own transparency counts.
void tessellate_hatch(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                      DisplaySink& sink, bool show_transparency);

}  // namespace quv::hatch
