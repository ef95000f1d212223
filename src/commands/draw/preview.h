#pragma once

#include <optional>
#include <vector>

#include "model/entity.h"

namespace quv::commands {

/// Returns the shapes for a preview: one shape, or none if it could not be made.
template <class Shape>
std::vector<Geom> shown(const std::optional<Shape>& shape) {
    if (!shape) return {};
    return {Geom(*shape)};
}
inline std::vector<Geom> shown(Geom shape) { return {std::move(shape)}; }

/// Returns an open polyline through the points to the cursor.
std::vector<Geom> open_through(std::vector<P> points, P cursor);
/// Returns a closed polyline through the points and the cursor.
std::vector<Geom> closed_through(std::vector<P> points, P cursor);

}  // namespace quv::commands
