#pragma once

#include <span>

#include "app/drawings/part_changes.h"
#include "display/scene/scene.h"

// Dimensions measure points of their own, and so they may go on showing a size that something had
// before a step. Never counted is one that may be right: that is why all of this takes care of what
// else it may measure.
namespace quv {

/// Objects that lie together after the step, in the model, on a sheet or in a block.
struct ObjectsNow {
    const Document& document;
    const Scene& scene;
    const StyleContext& styles;
};
struct ObjectChange {
    const Entity* before;
    const Entity* now;  // none when it has gone
};

/// Of dimensions that the step has left alone.
std::size_t count_left_behind(const ObjectsNow& objects, std::span<const EntityIndex> dimensions,
                              std::span<const ObjectChange> changes,
                              const ChangedBlocks& blocks = {});
/// Of one that it has changed: whether a text that stands for the number tells the size before.
bool has_old_text(const Dim& before, const Dim& now, const StyleContext& styles);
/// … or whether it was changed with a slanted line whose length it showed, and keeps its direction
/// while the line has got another one.
bool has_lost_line(const Dim& before, const Dim& now, const StyleContext& styles);

}  // namespace quv
