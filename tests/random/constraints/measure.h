#pragma once

#include <vector>

#include "model/constraints/constraints.h"

// Checks by simple measurements whether constraints are met, without using the constraint solver of
// the program.
namespace quv::random_constraints {

using constraints::Constraint;

/// A constraint together with its objects. A constraint of a length or radius has no source object.
struct BoundConstraint {
    Constraint constraint;
    const Entity* target;
    const Entity* source;
};

/// Whether objects of these types can have this constraint. For example, only circles and arcs can
/// have a constraint of the radius.
bool takes(const BoundConstraint& bound);
/// Whether the objects can meet the constraint at all. For example, a line of length 0 has no
/// direction, so it can't become parallel to another line.
bool fits(const BoundConstraint& bound);

/// Returns how far the target object is from meeting the constraint; 0 if the constraint is met.
double misses(const BoundConstraint& bound);

/// Returns how far an object is from where an edit has put it (`edited`). Ignores what the object's
/// own constraints control, such as the direction of a line that has to be parallel to another one.
double strays(const Entity& object, const Entity& edited, const std::vector<BoundConstraint>& own);

}  // namespace quv::random_constraints
