#pragma once

#include "model/edit.h"
#include "model/styles/dim_style_units.h"

// What was drawn in one unit and goes on in another: its numbers change, and it looks as
// before. What is for paper keeps its numbers.
namespace quv {

struct UnitConversion {
    double growth = 1;  // of numbers; 1 where one of the units is none
    double ratio = 1;   // see `tess::fit_to_unit`
    /// Those to which the objects refer.
    BlockMap blocks = {};
    /// The dimension styles whose overall scale has grown with the numbers.
    dim_styles::Names grown_styles = {};

    static UnitConversion between(const Props& from, const Props& to);
    bool changes() const { return growth != 1 || ratio != 1; }

    /// First the styles of all these objects, so that new dimensions look like those that are
    /// there. A style that only paper uses keeps its scale, as do those of attached drawings.
    void convert_dim_styles(Props& settings, const std::vector<EntityRun>& objects);
    void convert(Entity& entity, bool for_paper) const;
    void convert(Block& block) const;
    /// What the viewport shows has grown, and stays as large on paper.
    void convert(Viewport& viewport) const;

    /// For a reference around which numbers grow otherwise than in its block.
    static void keep_size(Insert& reference, double around, double inside);
};

}  // namespace quv
