#pragma once

#include <cstddef>

#include "model/geom_kinds.h"

namespace quv {

/// The memory that a geometry holds outside its entity, such as the vertices of a polyline. Copies
/// of the entity share it.
struct Payload {
    const void* where = nullptr;  // address of the memory; the same for copies that share it
    std::size_t bytes = 0;
};
Payload payload_of(const Geom& geom);

/// Estimates the work of reading, writing or drawing a geometry. A line counts as 1.
inline std::size_t bulk_of(const Geom& geom) { return 1 + payload_of(geom).bytes / 32; }

}  // namespace quv
