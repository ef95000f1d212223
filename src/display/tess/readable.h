#pragma once

#include "display/sink.h"

// How texts show that are small on the screen.
namespace quv::tess {

inline constexpr double readable = 4.5;         // pixels of height; below that they are bars
inline constexpr double visible = 0.3;          // below that a text is nothing
inline constexpr double bar_height = 0.6;       // of the text's
inline constexpr ColorWord faint = 0x60000000;  // alpha of a bar

}  // namespace quv::tess
