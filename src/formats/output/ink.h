#pragma once

#include "formats/output/page.h"

namespace quv::output {

/// How far what stands in a box covers paper: widths of lines and whole letters included,
/// which reach over the boxes of their objects. What only passes through the box, such as a
/// construction line, doesn't count beyond it.
BBox ink_of(const PlotGroup& group, const BBox& box);

/// The box let out by half the width of the lines that lie on its edge, so that they come out
/// whole.
BBox with_whole_edge(const PlotGroup& group, const BBox& box);

}  // namespace quv::output
