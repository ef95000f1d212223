#pragma once

#include <optional>
#include <vector>

#include "app/drawing.h"

namespace quv {

/// A point of a selected object by which it can be stretched: the place of the
/// point in `geom::entity_key_points`.
struct Grip {
    EntityIndex entity = 0;
    std::size_t number = 0;
    P at;
    friend bool operator==(const Grip&, const Grip&) = default;
};

/// The grips of the selection, found anew only when it or the drawing has changed.
class Grips {
  public:
    /// None for a large selection: nobody could tell them apart.
    const std::vector<Grip>& of(const Drawing& drawing);
    std::optional<Grip> nearest(const Drawing& drawing, P at, double reach);

  private:
    const Drawing* drawing_ = nullptr;
    std::uint64_t selection_ = 0, generation_ = 0;
    std::vector<Grip> grips_;
};

}  // namespace quv
