#pragma once

#include "model/constraints/constraint_solver.h"

// Adapts constraints when some of their objects are joined into one.
namespace quv::constraints {

/// An object that was joined into another one, or that has taken in others itself.
struct Part {
    Entity before;      // the object before it was joined
    EntityIndex whole;  // slot of the object to which it belongs now
};
using Parts = std::unordered_map<std::uint64_t, Part>;  // by the ids of the joined objects

/// Hands the constraints of joined objects over to the object to which these belong now. A
/// constraint goes on if nothing has to move for it, as when an end that it holds is still an end.
/// Otherwise it is removed, since objects would jump. If a polyline has come out, which can't be
/// constrained, the constraints stay and wait for UNDO.
void follow_joined(std::vector<Constraint>& list, Parts parts, const Document& document);

}  // namespace quv::constraints
