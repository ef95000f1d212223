#pragma once

#include "model/styles.h"

namespace quv {

/// The drawing's drafting variables as plain numbers, for the canvas and for the
/// dialog that edits them.
struct DraftingVariables {
    double grid = 10, snap = 10;  // spacings
    double text_height = 2.5;
    double point_size = 8;  // pixels
    PointStyle point_style = PointStyle::Cross;

    static DraftingVariables read(const Props& settings);
};

}  // namespace quv
