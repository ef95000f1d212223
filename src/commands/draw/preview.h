#pragma once

#include <optional>
#include <vector>

#include "model/entity.h"

namespace quv::commands {

/// Returns the preview of a shape that may be absent: a list with this shape, or an empty list.
template <class Shape>
std::vector<Geom> preview_shapes(const std::optional<Shape>& shape) {
    if (!shape) return {};
    return {Geom(*shape)};
}
inline std::vector<Geom> preview_shapes(Geom shape) { return {std::move(shape)}; }

/// Returns a preview of an open polyline through `points`, which ends at the cursor.
std::vector<Geom> open_through(std::vector<P> points, P cursor);
/// Returns a preview of a closed polyline through `points` and the cursor.
std::vector<Geom> closed_through(std::vector<P> points, P cursor);

}  // namespace quv::commands
