#pragma once

#include <vector>

#include "model/constraints/constraints.h"

// What constraints mean, said by plain measuring instead of solving.
namespace quv::random_constraints {

using constraints::Constraint;

/// A constraint while its objects are there. Lengths and radii have no source.
struct Bond {
    Constraint constraint;
    const Entity* target;
    const Entity* source;
};

/// Whether objects of these kinds can have such a constraint at all.
bool takes(const Bond& bond);
/// Whether it can be met, too: a line without a length has no direction.
bool fits(const Bond& bond);

/// How far the target is from where its constraint wants it.
double misses(const Bond& bond);

/// How far an object is from where an edit has put it, in all that none of its own
/// constraints concerns.
double strays(const Entity& object, const Entity& edited, const std::vector<Bond>& own);

}  // namespace quv::random_constraints
