#pragma once

#include <vector>

#include "base/result.h"
#include "display/hatch/hatch.h"
#include "formats/output/page.h"
#include "model/styles/styles.h"

namespace quv::output {

/// Places a drawing on paper: the point `center` of the drawing lies at the point `at` of the
/// paper.
struct Placement {
    P center, at;
    double scale = 1;  // paper millimetres per drawing unit

    Affine to_paper() const {
        return {scale, 0, 0, scale, at.x - center.x * scale, at.y - center.y * scale};
    }
    P to_drawing(P paper) const { return center + (paper - at) * (1 / scale); }
};

/// The part of a drawing that shows in `window`, a rectangle on the paper.
struct PaperView {
    const Document& document;
    const StyleContext& styles;
    Placement placement;
    BBox window;
};

/// Appends the number of strokes of every hatch pattern in the view. `hatch::largest_pattern`
/// decides by these numbers which patterns the plot can draw.
void count_patterns(const PaperView& view, std::vector<hatch::PatternCount>& counts);

/// Converts everything that a view shows to plot items and adds them to the group, in the draw
/// order of the objects. Objects that do not plot, such as those on hidden layers, are left out.
/// Fails if the result doesn't fit into memory.
Outcome collect_plot_items(PlotGroup& group, const PaperView& view, const PlotOptions& options);

}  // namespace quv::output
