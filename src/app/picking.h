#pragma once

#include <optional>
#include <vector>

#include "app/drawing.h"

// Which objects a click or a dragged window means. Only visible ones that the
// selection filter lets through.
namespace quv::picking {

/// How near the pointer has to be, in pixels.
inline constexpr double aperture = 5;

/// The nearest object within the aperture.
std::optional<EntityIndex> nearest(const Drawing& drawing, KindFilter filter, P at);

/// All within the aperture, the nearest first.
std::vector<EntityIndex> all_at(const Drawing& drawing, KindFilter filter, P at);

/// A window takes what lies whole inside it; a crossing one also what it touches.
enum class Window : std::uint8_t { Inside, Crossing };
std::vector<EntityIndex> in_window(const Drawing& drawing, KindFilter filter, const BBox& window,
                                   Window kind);

}  // namespace quv::picking
