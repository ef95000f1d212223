#pragma once

#include <optional>
#include <span>
#include <vector>

#include "app/drawings/space.h"
#include "commands/pick_rules.h"
#include "display/scene/block_contents.h"

// Which objects a click or a dragged window means. Only visible ones that the
// selection filter lets through.
namespace quv::picking {

/// How near the pointer has to be, in pixels.
inline constexpr double aperture = 5;

struct Question {
    const Space& space;
    KindFilter filter = 0;
    BlockContents& blocks;
    P at;
    /// What the object should be.
    std::span<const PickRule> rules = {};
};
/// What a click means: the nearest object within the aperture, which is one of the right
/// kind if any is there.
std::optional<EntityIndex> nearest(const Question& question);
/// All within the aperture, also hidden ones. The first is that one, then the nearest.
std::vector<EntityIndex> all_at(const Question& question);

/// A window takes what lies whole inside it; a crossing one also what it touches, but for locked
/// plans.
enum class Window : std::uint8_t { Inside, Crossing };
std::vector<EntityIndex> in_window(const Space& space, KindFilter filter, const BBox& window,
                                   Window kind);

}  // namespace quv::picking
