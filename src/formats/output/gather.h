#pragma once

#include <vector>

#include "base/result.h"
#include "display/hatch/hatch.h"
#include "formats/output/page.h"
#include "model/styles/styles.h"

namespace quv::output {

/// Where a drawing lies on paper: `center` at the point `at`.
struct Placement {
    P center, at;
    double scale = 1;  // paper millimetres per drawing unit

    Affine to_paper() const {
        return {scale, 0, 0, scale, at.x - center.x * scale, at.y - center.y * scale};
    }
    P to_drawing(P paper) const { return center + (paper - at) * (1 / scale); }
};

/// A drawing as it shows inside `window`, a box on paper.
struct PaperView {
    const Document& document;
    const StyleContext& styles;
    Placement placement;
    BBox window;
};

/// Adds the hatch patterns that the view would draw.
void count_patterns(const PaperView& view, std::vector<hatch::PatternCount>& counts);

/// Appends what the drawing's objects show, in their draw order. It decides which
/// objects reach paper. Fails when the result would not fit into memory.
Outcome collect_plot_items(PlotGroup& group, const PaperView& view, const PlotOptions& options);

}  // namespace quv::output
