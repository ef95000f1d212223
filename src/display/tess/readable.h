#pragma once

#include "display/sink.h"

// How texts are drawn that are small on the screen.
namespace quv::tess {

inline constexpr double readable = 4.5;  // least height in pixels; lower texts are drawn as bars
inline constexpr double visible = 0.3;   // least height in pixels; lower texts aren't drawn
/// The height of the bar that replaces a text too small to read, as a share of the text height.
inline constexpr double bar_height = 0.6;
/// The opacity of the bar that replaces a text too small to read, as an alpha in the highest byte.
inline constexpr ColorWord faint = 0x60000000;

}  // namespace quv::tess
