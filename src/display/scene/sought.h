#pragma once

#include <cstdint>

#include "model/entity.h"

namespace quv {

/// What is looked for in a rectangle.
enum class Sought : std::uint8_t {
    Boxes,     // all objects whose boxes meet it
    Outlines,  // only what may be drawn there: thousands of objects can lie around a place
    Centers,   // only what has a centre or an insertion point, which may lie outside its box
};

/// Whether an object may draw something in a rectangle that meets its box.
bool runs_through(const Entity& entity, const BBox& rectangle);
bool has_center(const Entity& entity);

}  // namespace quv
