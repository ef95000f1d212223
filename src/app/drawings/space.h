#pragma once

#include <cstdint>

#include "app/view/tile_cameras.h"
#include "app/view/view.h"
#include "display/scene/scene.h"
#include "model/selection.h"
#include "model/upkeep/usage.h"

namespace quv {

/// A list of entities that the user can edit, with the scene, the view and the selection that
/// belong to it. Model space is a `Space`, and so are an open sheet and an open block.
struct Space {
    /// Identifies the space. A sheet or block gets another serial each time it is opened. Code that
    /// stores indices of objects also stores this number, to notice when the user goes to another
    /// space.
    std::uint64_t serial = next_render_serial();
    Document doc;
    Scene scene;
    View view;
    Selection selection;
    TileCameras tiles;  // views of the tiles, in model space only
    Usage usage;
    /// Gets a new value with every change of the layers, so that lists of layers can be cached.
    std::uint64_t layers_version = next_render_serial();
    std::optional<std::uint64_t> last_linear_dimension;  // id of the dimension that was drawn last

    /// Identifies a state of the scene and of the selection. Whatever was calculated from them is
    /// valid as long as `moment()` returns the same value. Two spaces never have the same value.
    struct Moment {
        std::uint64_t scene = 0, selection = 0;
        friend bool operator==(const Moment&, const Moment&) = default;
    };
    Moment moment() const { return {scene.generation(), selection.version()}; }
};

}  // namespace quv
