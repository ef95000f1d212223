#pragma once

#include <optional>
#include <vector>

#include "model/entity.h"

namespace quv::commands {

/// What a preview shows of one builder's result: the shape, or nothing.
template <class Shape>
std::vector<Geom> shown(const std::optional<Shape>& shape) {
    if (!shape) return {};
    return {Geom(*shape)};
}
inline std::vector<Geom> shown(Geom shape) { return {std::move(shape)}; }

/// A course through the points to the cursor.
std::vector<Geom> open_through(std::vector<P> points, P cursor);
/// A closed outline through the points and the cursor.
std::vector<Geom> closed_through(std::vector<P> points, P cursor);

}  // namespace quv::commands
