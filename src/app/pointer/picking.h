#pragma once

#include <optional>
#include <span>
#include <vector>

#include "app/drawings/space.h"
#include "commands/pick_rules.h"
#include "display/scene/block_contents.h"

// Finds the object that a click picks, or the objects that a selection window takes. Considers only
// visible objects that the selection filter accepts.
namespace quv::picking {

/// The distance in pixels within which a click picks an object.
inline constexpr double aperture = 5;

/// What determines which object a click picks: the place `at` of the click, the selection filter,
/// and the rules of the running command.
struct Question {
    const Space& space;
    KindFilter filter = 0;
    BlockContents& blocks;
    P at;
    /// What the running command requires of the object, such as that it is a line or an arc. Empty
    /// if the command takes every object.
    std::span<const PickRule> rules = {};
};
/// Returns the object that a click picks: the nearest one within the aperture. If any objects
/// within the aperture meet `Question::rules`, all others are ignored.
std::optional<EntityIndex> nearest(const Question& question);
/// Returns all objects within the aperture, also those behind others. The first one is the object
/// that `nearest` returns. The others are sorted by distance.
std::vector<EntityIndex> all_at(const Question& question);

/// Which objects a selection window takes. `Inside` takes objects that are completely inside the
/// window, and `Crossing` also those that are partly inside. Attached drawings on locked layers
/// must always be completely inside.
enum class Window : std::uint8_t { Inside, Crossing };
std::vector<EntityIndex> in_window(const Space& space, KindFilter filter, const BBox& window,
                                   Window kind);

}  // namespace quv::picking
