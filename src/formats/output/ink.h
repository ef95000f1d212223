#pragma once

#include "formats/output/page.h"

namespace quv::output {

/// How far what stands in a box covers paper: widths of lines and whole letters included,
/// which reach over the boxes of their objects. What only passes through the box, such as a
/// construction line, doesn't count beyond it.
BBox ink_of(const PlotGroup& group, const BBox& box);

}  // namespace quv::output
