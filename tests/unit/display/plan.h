#pragma once

#include "display/search/boundary.h"
#include "drawn.h"

namespace quv::hatch {

/// A drawing for tests that search the closed area around a point.
struct Plan : Drawing {
    Scene scene;
    BlockContents blocks;

    EntityIndex add(Geom geom) { return document.push_entity(entity_of(std::move(geom))); }
    Result<Boundary> search(P point, double pixel, AreaUse use = AreaUse::Hatch) {
        scene.rebuild(document, {});
        return boundary_at_point({document, scene, blocks, pixel}, point, use);
    }
};

}  // namespace quv::hatch
