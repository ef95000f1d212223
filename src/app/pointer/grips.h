#pragma once

#include <optional>
#include <vector>

#include "app/drawings/space.h"
#include "base/cached.h"
#include "commands/modify/grip_edit.h"

namespace quv {

using Grip = commands::GripPoint;

/// Finds the grips of the selected objects. Finds them again only after the selection or the
/// drawing has changed.
class Grips {
  public:
    /// Returns all grips. Returns none if more than 300 objects are selected, as users couldn't
    /// tell the grips apart.
    const std::vector<Grip>& of(const Space& space);
    /// Returns the grip that is nearest to a point; nothing if none is within `reach`.
    std::optional<Grip> nearest(const Space& space, P at, double reach);

  private:
    Cached<Space::Moment, std::vector<Grip>> grips_;
};

}  // namespace quv
