#pragma once

#include "model/edit.h"
#include "model/styles/dim_style_units.h"

// Converts objects to another unit of length. Their coordinates are multiplied by a factor, so that
// the objects keep their true size. Objects on paper are measured in millimetres, so their
// coordinates don't change.
namespace quv {

struct UnitConversion {
    /// The factor for coordinates and lengths, such as 25.4 from inches to millimetres. The factor
    /// is 1 if one of the drawings has no unit.
    double growth = 1;
    double ratio = 1;  // the new unit divided by the old one, for `tess::fit_to_unit`
    /// The factor for the numbers that dimensions show. It differs from `growth` if these are in
    /// feet and inches, which don't depend on the unit of the drawing.
    double number_growth = 1;
    /// All blocks to which the converted objects refer.
    BlockMap blocks = {};
    /// The dimension styles that were converted: their overall scale was multiplied by `growth`.
    dim_styles::Names grown_styles = {};

    static UnitConversion between(const Props& from, const Props& to);
    bool changes() const { return growth != 1 || ratio != 1; }

    /// Converts the current dimension style and all those that `objects` use. Must be called before
    /// the objects are converted. Doesn't convert a style that is only used on paper, or one from
    /// an attached drawing.
    void convert_dim_styles(Props& settings, const std::vector<EntitySpan>& objects);
    void convert(Entity& entity, bool for_paper) const;
    void convert(Block& block) const;
    /// Adapts a viewport to the converted model, so that the viewport still shows the same part in
    /// the same size.
    void convert(Viewport& viewport) const;

    /// Adapts the scale of a block reference, so that the block looks as large as before. The
    /// coordinates around the reference were multiplied by `around`, and those inside the block by
    /// `inside`.
    static void keep_size(Insert& reference, double around, double inside);
};

}  // namespace quv
