#pragma once

namespace quv {

/// How heavy the drawing is for the display. The figures are those of the moment.
struct GraphicsPerformance {};

}  // namespace quv
