#pragma once

#include <cstddef>

#include "model/geom_kinds.h"

namespace quv {

/// What a geometry holds outside its entity. Copies share it.
struct Payload {
    const void* where = nullptr;
    std::size_t bytes = 0;
};
Payload payload_of(const Geom& geom);

/// About how much there is to read, write or draw of an entity; a line is 1.
inline std::size_t bulk_of(const Geom& geom) { return 1 + payload_of(geom).bytes / 32; }

}  // namespace quv
