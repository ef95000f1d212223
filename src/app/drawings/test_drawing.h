#pragma once

#include <cstddef>
#include <cstdint>

#include "model/entity.h"

// Test objects in any number: for measuring, and for the command STRESS.
namespace quv {

class App;

namespace stress {

/// Cells on each side of the square grid that holds `count` objects.
std::uint64_t grid_side(std::uint64_t count);

/// Object number i (from 0), with the id i + 1. Six share a cell: two lines, a
/// circle, an arc, a polyline and a text.
Entity test_entity(std::uint64_t i, std::uint64_t grid_side, std::uint32_t layer);

/// Adds them to the drawing, zooms to them and tells how long that took.
void add_objects(App& app, std::uint64_t count);

}  // namespace stress
}  // namespace quv
