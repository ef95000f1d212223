#pragma once

#include "commands/command.h"

namespace quv::commands {

/// What objects from elsewhere refer to.
struct Origin {
    std::span<const Layer> layers;
    const BlockMap& blocks;
    const Props& settings;
    /// They come from the drawing into which they go: what it still has serves.
    bool same_drawing = false;
};

/// Brings objects into a drawing, moved by an offset, together with the layers,
/// blocks and styles that they need. Equal ones are shared; what clashes comes as
/// "name$paste1". Each group becomes a new group.
Picks bring_objects(EditContext& edit, std::vector<Entity> objects, const Origin& origin, P offset);

}  // namespace quv::commands
