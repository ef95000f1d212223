#pragma once

#include "formats/output/page.h"

namespace quv::output {

/// Returns the box around all ink of the objects in `box`. It is larger than `box` where line
/// widths or characters reach over the edge. A line that only passes through `box`, such as a
/// construction line, doesn't enlarge the result.
BBox ink_of(const PlotGroup& group, const BBox& box);

/// Returns `box`, enlarged on those sides where lines lie on its edge, so that they are printed in
/// their whole width.
BBox with_whole_edge(const PlotGroup& group, const BBox& box);

}  // namespace quv::output
