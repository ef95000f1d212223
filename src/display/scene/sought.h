#pragma once

#include <cstdint>

#include "model/entity.h"

namespace quv {

/// Which objects a search in a rectangle finds.
enum class Sought : std::uint8_t {
    Boxes,     // all objects whose bounding boxes meet the searched rectangle
    Outlines,  // only objects that probably draw something inside the searched rectangle
    Centers,   // only objects that have a centre or an insertion point
};

/// Whether an object may draw something in a rectangle that meets its bounding box. If the result
/// is false, the object certainly draws nothing there.
bool runs_through(const Entity& entity, const BBox& rectangle);
bool has_center(const Entity& entity);

}  // namespace quv
