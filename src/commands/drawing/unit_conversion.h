#pragma once

#include "base/json.h"
#include "model/edit.h"

// What was drawn in one unit and goes on in another: its numbers change, and it looks as
// before.
namespace quv {

struct UnitConversion {
    double growth = 1;  // of numbers; 1 where one of the units is none
    double ratio = 1;   // see `tess::fit_to_unit`

    static UnitConversion between(const Props& from, const Props& to);
    bool changes() const { return growth != 1 || ratio != 1; }

    /// A reference keeps its scale, since its block is converted, too.
    void convert(Entity& entity) const;
    void convert(std::vector<Entity>& entities) const;
    void convert(Block& block) const;
    /// What the viewport shows has grown, and stays as large on paper.
    void convert(Viewport& viewport) const;
    /// Tolerances and alternate units belong to the lengths beside which they are written.
    /// Two drawings may share a style as long as it shows nothing of them.
    enum class Styles : std::uint8_t { All, ThatShowThem };
    void convert_dim_styles(Props& settings, Styles which = Styles::All) const;

    /// For a reference that stays on paper while its block is converted.
    void keep_size(Insert& reference) const;
};

/// The record of a style that measures in the units of an attached drawing, as one that counts
/// in those of this drawing; `growth` tells how much larger its sizes are then.
struct OwnDimStyle {
    Json record;
    double growth = 1;
};
OwnDimStyle own_dim_style(const Json& attached);

}  // namespace quv
