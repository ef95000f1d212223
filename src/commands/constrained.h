#pragma once

#include <functional>
#include <vector>

#include "commands/command.h"
#include "model/constraints/constraints.h"

// Objects may follow others, or keep a length. Whoever turns, cuts or joins them says so to
// their constraints, which would otherwise bring the old state back or let things jump.
namespace quv::commands {

using RestateConstraints =
    std::function<void(std::vector<constraints::Constraint>&, const constraints::EntityIds&)>;
/// Objects were mirrored or turned around: `change` puts that into the constraints that
/// name them.
void restate_constraints(const Answer& a, const Picks& objects, const RestateConstraints& change);

/// Why objects can be neither cut nor lengthened: a line of fixed length would grow back, and not
/// always at the end that was changed.
Outcome may_change_length(const Answer& a, const Picks& objects);

/// An object was cut or lengthened. What is held by its ends stays, unless they take it along.
void restate_cut(const Answer& a, EntityIndex index, const Geom& before);
/// Leaves of an object the pieces into which it was cut, if it may be. All but the first are new
/// objects.
Result<Picks> leave_pieces(const Answer& a, EntityIndex index, const std::vector<Path>& pieces);

/// An object that goes into another one, or takes in others itself.
struct PartOf {
    EntityIndex part, whole;
};
/// Lets `join` do so. What is held by their ends stays.
void join_constrained(const Answer& a, const std::vector<PartOf>& parts,
                      const std::function<void()>& join);

}  // namespace quv::commands
