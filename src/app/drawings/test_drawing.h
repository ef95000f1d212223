#pragma once

#include <cstddef>
#include <cstdint>

#include "model/entity.h"

// Makes any number of test objects, for benchmarks and for the command STRESS.
namespace quv {

class App;

namespace stress {

/// Returns the number of cells on each side of a square grid that has room for `count` objects.
std::uint64_t grid_side(std::uint64_t count);

/// Returns test object number i, counted from 0. Its id is i + 1. Each cell of the grid has six
/// objects: two lines, a circle, an arc, a polyline and a text.
Entity test_entity(std::uint64_t i, std::uint64_t grid_side, std::uint32_t layer);

/// Adds test objects to the drawing, zooms to them and tells the user how long that took.
void add_objects(App& app, std::uint64_t count);

}  // namespace stress
}  // namespace quv
