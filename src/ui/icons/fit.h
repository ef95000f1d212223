#pragma once

#include "ui/icons/shapes.h"

namespace quv::icons {

/// Converts the shapes of an icon from a square of 24 by 24 units to a picture that is `side`
/// pixels wide. Lines become whole pixels wide. Vertical and horizontal lines, and the edges of
/// filled shapes, are moved so that they cover whole pixels. Without that, small icons look
/// blurred.
Shapes fit(const Shapes& shapes, int side);

}  // namespace quv::icons
