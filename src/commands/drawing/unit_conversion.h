#pragma once

#include "model/edit.h"
#include "model/styles/dim_style_units.h"

// Converts objects to another unit: their coordinates change, so that they stay as large as they
// are. Objects on paper are measured in millimetres and keep their coordinates.
namespace quv {

struct UnitConversion {
    /// Factor for coordinates and lengths: 25.4 from inches to millimetres. It is 1 if one of the
    /// drawings has no unit.
    double growth = 1;
    double ratio = 1;  // ratio of the new unit to the old one, for `tess::fit_to_unit`
    /// The blocks to which the objects refer.
    BlockMap blocks = {};
    /// The dimension styles whose overall scale was multiplied by `growth`.
    dim_styles::Names grown_styles = {};

    static UnitConversion between(const Props& from, const Props& to);
    bool changes() const { return growth != 1 || ratio != 1; }

    /// Converts the dimension styles that `objects` use, and the current one. To be called before
    /// the objects are converted. A style keeps its overall scale if it is only used on paper, or
    /// comes from an attached drawing.
    void convert_dim_styles(Props& settings, const std::vector<EntityRun>& objects);
    void convert(Entity& entity, bool for_paper) const;
    void convert(Block& block) const;
    /// Adapts a viewport to the converted model: it shows the same part in the same size.
    void convert(Viewport& viewport) const;

    /// Adapts a block reference so that it shows its block in the old size. `around` is the factor
    /// by which coordinates around the reference were multiplied, `inside` the factor for those in
    /// its block.
    static void keep_size(Insert& reference, double around, double inside);
};

}  // namespace quv
