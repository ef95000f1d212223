#pragma once

#include <functional>
#include <vector>

#include "commands/command.h"
#include "model/constraints/constraints.h"

// Constraints let objects follow one another, or keep a length. A command that mirrors, reverses,
// cuts or joins objects adapts their constraints with these functions. Otherwise the constraints
// would undo the change, or move other objects unexpectedly.
namespace quv::commands {

using RestateConstraints =
    std::function<void(std::vector<constraints::Constraint>&, const constraints::EntityIds&)>;
/// Lets `change` adapt constraints after the `objects` were mirrored or reversed. `change` gets all
/// constraints of the drawing, and the ids of those `objects` that have constraints. If no object
/// has constraints, `change` is not called.
void restate_constraints(const Answer& a, const Picks& objects, const RestateConstraints& change);

/// Fails if a constraint fixes the length of one of these objects. Such a line can't be cut or
/// lengthened: the constraint would restore the old length, perhaps at the other end of the line.
Outcome may_change_length(const Answer& a, const Picks& objects);

/// Adapts constraints to a line that was cut or lengthened; `before` is the old line. If an end of
/// the line has moved, removes the constraints that hold this end and another object together. A
/// constraint stays if the other object can move along with the end.
void restate_cut(const Answer& a, EntityIndex index, const Geom& before);
/// Replaces an object by the pieces into which it was cut. The first piece keeps the slot of the
/// object. Returns the slots of all other pieces. Fails if a constraint fixes the length of the
/// object.
Result<Picks> leave_pieces(const Answer& a, EntityIndex index, const std::vector<Path>& pieces);

/// Says that the object `part` is joined into the object `whole`. One of the joined objects gets
/// the shape of all of them. For this object, `part` and `whole` are equal.
struct PartOf {
    EntityIndex part, whole;
};
/// Calls `join`, which joins the objects in `parts`. Then moves their constraints to the joined
/// objects. Removes a constraint that a joined object doesn't meet, because objects would have to
/// move to meet it.
void join_constrained(const Answer& a, const std::vector<PartOf>& parts,
                      const std::function<void()>& join);

}  // namespace quv::commands
