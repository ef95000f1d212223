#pragma once

#include "model/constraints/constraints.h"
#include "model/edit.h"

// Keeps constraints met while a drawing is edited: a line stays parallel to another one, a circle
// stays at the end of a line. Each constraint changes one object, its target. It may depend on a
// second object, its source. `constraint_solver.cpp` explains the method with an example.
namespace quv::constraints {

/// The message for objects that don't suit a constraint.
inline constexpr const char* misfit = "The selected geometry cannot accept this constraint.";

/// Whether an object can be the source of a constraint with this rule.
bool can_lead(Rule rule, const Entity& source);
/// Whether an object can be the target of a constraint with this rule.
bool can_follow(Rule rule, const Entity& target);

/// Whether a constraint is alive: its objects exist and suit its rule. An object may have been
/// erased, or joined into a polyline. The constraint is then kept but ignored, until UNDO brings
/// the object back.
bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source);
/// Whether a constraint is met now. It must be alive (`is_alive`).
bool is_met(const Constraint& constraint, const Entity& target, const Entity* source);
/// Returns the point by which a Coincident constraint holds an entity: an end of a line (`end`: the
/// second one), the centre of a circle, or a point itself.
P held_place(const Entity& entity, bool end);

/// Finds the objects that the constraints name and adds their slots to `places`. Looks only for
/// objects that `places` lacks.
void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places);

/// An object that has to change so that constraints are met.
struct Solved {
    EntityIndex index;  // slot of the object
    Entity entity;      // the object as it has to become
    /// Set if the user has edited this object against a constraint: the constraint that takes the
    /// edit back, wholly or in part.
    std::optional<Constraint> held_by = {};
};
/// Calculates how objects have to change after an edit, so that all constraints are met. `changed`
/// has the ids of the edited objects; they and everything that follows them are checked. If it is
/// empty, all objects with constraints are checked. Fails if a constraint can't be met.
///
/// Doesn't change the drawing, but sometimes `list`: if the user has turned a line around, the line
/// may stay so, and its constraint notes that it is parallel in the opposite direction. `before`
/// has the edited objects as they were before the edit.
Result<std::vector<Solved>> solve(const Document& document, std::vector<Constraint>& list,
                                  const Places& places, EntityIds changed,
                                  const SlotHistory* before = nullptr);

/// Stores the constraints in the drawing. With a `target`, first changes that object, and
/// everything that follows it, so that their constraints are met. If that is impossible, fails and
/// changes nothing.
Outcome store(EditContext& edit, std::vector<Constraint> list,
              std::optional<std::uint64_t> target = {});

/// Lets objects follow their constraints after each edit of a drawing. Remembers the slots of these
/// objects from one edit to the next, since a search among a million objects takes time.
class Keeper {
  public:
    /// Changes all objects that have to follow the edited ones, within the same edit. Fails if a
    /// constraint can't be met. Returns a message for the user if a constraint has taken the edit
    /// back, because constraints are invisible; otherwise an empty text.
    Result<std::string> follow(EditContext& edit);

  private:
    /// Reads the constraints from the settings and finds their objects.
    void read(const EditContext& edit);
    EntityIds changed_objects(const EditContext& edit) const;
    /// Removes constraints that the edit has brought back to life but that aren't met. For example,
    /// a line with a constraint is joined into a polyline, and a cut makes it a line again. Without
    /// this, the objects that follow the line would jump to obey the old constraint.
    void let_go_of_revived(std::vector<Constraint>& list, const EditContext& edit,
                           const EntityIds& changed) const;

    std::optional<Props> settings_;  // the settings from which `list_` was read
    Result<std::vector<Constraint>> list_ = std::vector<Constraint>();
    Places places_;
};

}  // namespace quv::constraints
