#pragma once

#include "model/geom_kinds.h"

namespace quv {

/// What a geometry holds outside its entity. Copies share it.
struct Payload {
    const void* where = nullptr;
    std::size_t bytes = 0;
};
Payload payload_of(const Geom& geom);

}  // namespace quv
