#pragma once

#include "model/constraints/constraint_solver.h"

// What becomes of constraints when some of their objects are joined.
namespace quv::constraints {

/// An object that is part of another one now, or has grown by such parts itself.
struct Part {
    Entity before;
    EntityIndex whole;
};
using Parts = std::unordered_map<std::uint64_t, Part>;  // by the ids of the parts

/// What the new objects meet as they are goes on with them, such as what is held at an end
/// that they still have. Anything else stays where it is, and its constraint goes: it would
/// jump. Where a polyline has come out, constraints wait for UNDO.
void follow_joined(std::vector<Constraint>& list, Parts parts, const Document& document);

}  // namespace quv::constraints
