#pragma once

namespace quv {

/// The dialog that shows how much data of the drawing the graphics card has, and how fast it draws.
/// The dialog has no state, as every frame reads the present numbers.
struct GraphicsPerformance {};

}  // namespace quv
