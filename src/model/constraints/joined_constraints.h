#pragma once

#include "model/constraints/constraint_solver.h"

// Adapts constraints when some of their objects are joined into one.
namespace quv::constraints {

/// An object that was joined into another one, or into which others were joined.
struct Part {
    Entity before;      // the object before it was joined
    EntityIndex whole;  // slot of the object that has resulted from joining
};
using Parts = std::unordered_map<std::uint64_t, Part>;  // the joined objects by their ids

/// Adapts constraints after objects were joined. A constraint of a joined object now belongs to the
/// object into which it was joined. The constraint is kept if no object has to move for it, for
/// example if it concerns an end of a line that is also an end of the joined line. Otherwise it is
/// removed, because objects would jump.
///
/// If the result is a polyline, which can't have constraints, all constraints are kept unchanged.
/// They are ignored until UNDO separates the objects again.
void follow_joined(std::vector<Constraint>& list, Parts parts, const Document& document);

}  // namespace quv::constraints
