#pragma once

#include <cstdint>

#include "app/view/tile_cameras.h"
#include "app/view/view.h"
#include "display/scene/scene.h"
#include "model/selection.h"
#include "model/upkeep/usage.h"

namespace quv {

/// A place to draw in: the model, a sheet, or the objects of one block. What
/// commands edit, and all that shows it.
struct Space {
    /// No other space of the program has it, nor the same sheet or block once it is opened
    /// again: whoever keeps places of objects keeps it with them.
    std::uint64_t serial = next_render_serial();
    Document doc;
    Scene scene;
    View view;
    Selection selection;
    TileCameras tiles;  // of the model
    Usage usage;
    /// Another one after every change of the layers, for lists that are kept.
    std::uint64_t layers_version = next_render_serial();
    std::optional<std::uint64_t> last_linear_dimension;  // its id

    /// What shows and what of it is selected, for whatever is made from that: no two
    /// states of any spaces are the same.
    struct Moment {
        std::uint64_t scene = 0, selection = 0;
        friend bool operator==(const Moment&, const Moment&) = default;
    };
    Moment moment() const { return {scene.generation(), selection.version()}; }
};

}  // namespace quv
