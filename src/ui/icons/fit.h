#pragma once

#include "ui/icons/shapes.h"

namespace quv::icons {

/// The same drawing in pixels, for an icon of `side` of them: lines are whole pixels
/// wide, and those that are upright or level cover whole ones, as do the edges of what
/// is filled. Without that, small icons are made of grey bands.
Shapes fit(const Shapes& shapes, int side);

}  // namespace quv::icons
