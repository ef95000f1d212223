#pragma once

#include "display/sink.h"

// How texts are drawn that are small on the screen.
namespace quv::tess {

inline constexpr double least_readable_height = 4.5;  // in pixels; lower texts are drawn as bars
inline constexpr double least_visible_height = 0.3;   // in pixels; lower texts aren't drawn
/// The height of the bar that replaces a text too small to read, as a share of the text height.
inline constexpr double bar_height = 0.6;
/// The opacity of the bar that replaces a text too small to read, as an alpha in the highest byte.
inline constexpr ColorWord bar_alpha = 0x60000000;

}  // namespace quv::tess
