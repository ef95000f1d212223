#pragma once

#include <vector>

#include "model/constraints/constraints.h"

// Checks by simple measurements what constraints ask for, without the program's constraint solver.
namespace quv::random_constraints {

using constraints::Constraint;

/// A constraint together with its objects. Constraints on a length or a radius have no source.
struct Bond {
    Constraint constraint;
    const Entity* target;
    const Entity* source;
};

/// Whether objects of these kinds can have this constraint. Only a circle or an arc can have a
/// radius.
bool takes(const Bond& bond);
/// Whether the constraint can also be met. A line of length 0 has no direction, so it can't become
/// parallel to another one.
bool fits(const Bond& bond);

/// Returns how far the target is from where the constraint wants it: 0 if the constraint is met.
double misses(const Bond& bond);

/// Returns how far an object is from where an edit has put it (`edited`). Ignores what the object's
/// own constraints control, such as the direction of a line that has to be parallel to another one.
double strays(const Entity& object, const Entity& edited, const std::vector<Bond>& own);

}  // namespace quv::random_constraints
