#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "base/fonts/fonts.h"

namespace quv::fonts {

/// Passes the parts of an outline to `pen`, one after another. Calls `move`, `line`, `conic` for a
/// quadratic curve, and `cubic`.
template <class Pen>
void draw(FT_Outline& outline, Pen& pen) {
    FT_Outline_Funcs steps{};
    steps.move_to = [](const FT_Vector* to, void* user) {
        return static_cast<Pen*>(user)->move(*to), 0;
    };
    steps.line_to = [](const FT_Vector* to, void* user) {
        return static_cast<Pen*>(user)->line(*to), 0;
    };
    steps.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* user) {
        return static_cast<Pen*>(user)->conic(*control, *to), 0;
    };
    steps.cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to,
                        void* user) {
        return static_cast<Pen*>(user)->cubic(*first, *second, *to), 0;
    };
    FT_Outline_Decompose(&outline, &steps, &pen);
}

/// Returns the closed contours of an outline, with short lines in place of curves. `scale` converts
/// font units to text heights.
std::vector<std::vector<Glyph::Point>> flatten(FT_Outline& outline, double scale);

}  // namespace quv::fonts
