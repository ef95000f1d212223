#pragma once

#include <optional>
#include <vector>

#include "app/drawings/space.h"
#include "base/cached.h"
#include "commands/modify/grip_edit.h"

namespace quv {

using Grip = commands::GripPoint;

/// The grips of the selection, found anew only when it or the drawing has changed.
class Grips {
  public:
    /// None for a large selection: nobody could tell them apart.
    const std::vector<Grip>& of(const Space& space);
    std::optional<Grip> nearest(const Space& space, P at, double reach);

  private:
    Cached<Space::Moment, std::vector<Grip>> grips_;
};

}  // namespace quv
