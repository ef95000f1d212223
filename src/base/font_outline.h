#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include "base/fonts.h"

namespace quv::fonts {

/// The loaded outline's contours with straight sides only; `scale` turns font
/// units into text heights.
std::vector<std::vector<Glyph::Point>> flatten(FT_Outline& outline, double scale);

}  // namespace quv::fonts
