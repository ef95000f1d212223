#pragma once

#include <functional>
#include <vector>

#include "commands/command.h"
#include "model/constraints/constraints.h"

// Constraints let objects follow one another, or keep a length. A command that mirrors, reverses,
// cuts or joins objects adapts their constraints with these functions. Otherwise the constraints
// would restore the old state, or let objects jump.
namespace quv::commands {

using RestateConstraints =
    std::function<void(std::vector<constraints::Constraint>&, const constraints::EntityIds&)>;
/// Adapts constraints to objects that were mirrored or reversed. If constraints name any of
/// `objects`, calls `change` with all constraints and with the ids of the named objects.
void restate_constraints(const Answer& a, const Picks& objects, const RestateConstraints& change);

/// Fails if a constraint fixes the length of one of these objects. Such a line can't be cut or
/// lengthened: it would get its old length back, and not always at the end that was changed.
Outcome may_change_length(const Answer& a, const Picks& objects);

/// Adapts constraints to a line that was cut or lengthened; `before` is the old line. Constraints
/// on ends that have moved are removed, except where the constrained object can move along.
void restate_cut(const Answer& a, EntityIndex index, const Geom& before);
/// Replaces an object by the pieces into which it was cut. The first piece takes its slot; returns
/// the slots of the others. Fails if a constraint fixes the length of the object.
Result<Picks> leave_pieces(const Answer& a, EntityIndex index, const std::vector<Path>& pieces);

/// Says to which object a part belongs after several objects were joined. The object that remains
/// may be listed as a part of itself.
struct PartOf {
    EntityIndex part, whole;
};
/// Calls `join`, which joins these parts, and hands their constraints over to the joined objects. A
/// constraint is removed if objects would have to move for it.
void join_constrained(const Answer& a, const std::vector<PartOf>& parts,
                      const std::function<void()>& join);

}  // namespace quv::commands
