#pragma once

#include "model/constraints/constraints.h"
#include "model/edit.h"

// Changes objects after each edit so that they meet their constraints again. For example, a line
// stays parallel to another line, and a circle stays at the end of a line. Each constraint changes
// one object, its target. Some constraints have a second object, the source, which the target
// follows. `constraint_solver.cpp` explains the method with an example.
namespace quv::constraints {

/// The error message for objects of the wrong kinds, such as two circles for a Parallel constraint.
inline constexpr const char* misfit = "The selected geometry cannot accept this constraint.";

/// Whether an object can be the source of a constraint with this rule. The source is what another
/// object follows, such as the line to which another line stays parallel.
bool can_lead(Rule rule, const Entity& source);
/// Whether an object can be the target of a constraint with this rule. The target is the object
/// that the constraint changes.
bool can_follow(Rule rule, const Entity& target);

/// Whether a constraint is alive, which means that it has an effect. Its objects must exist, and be
/// of the right kinds, such as a circle and a line for a Tangent constraint. If an object was
/// erased, or joined into a polyline, its constraints are ignored. They are still kept, because
/// UNDO may bring the object back.
bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source);
/// Whether the object `target` meets a constraint now. To be called only if the constraint is alive
/// (`is_alive`).
bool is_met(const Constraint& constraint, const Entity& target, const Entity* source);
/// Returns the point of an entity that a Coincident constraint joins to a point of another entity.
/// For a line, this is the second end if `end` is true, else the first. For a circle it is the
/// centre.
P held_place(const Entity& entity, bool end);

/// Finds all objects that have a constraint in `list`, and adds their slots to `places`. A slot is
/// the index of an object in `document`. Doesn't search for objects that `places` already contains.
void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places);

/// An object that has to change to meet its constraints.
struct Solved {
    EntityIndex index;  // index of the object in the document
    Entity entity;      // the object after the change
    /// If a constraint has undone the user's edit of this object, wholly or in part: this
    /// constraint.
    std::optional<Constraint> held_by = {};
};
/// Calculates how objects have to change after an edit to meet their constraints. Checks the edited
/// objects, whose ids are `changed`, and all objects that depend on them through constraints. If
/// `changed` is empty, checks all objects with constraints. Fails if a constraint can't be met.
/// `before` has the edited objects in their state before the edit.
///
/// Doesn't change the drawing, but may change Parallel constraints in `list`. Such a constraint
/// also allows the opposite direction. If the user has turned its line around, the constraint
/// stores the new direction, and the line stays as it is.
Result<std::vector<Solved>> solve(const Document& document, std::vector<Constraint>& list,
                                  const Places& places, EntityIds changed,
                                  const SlotHistory* before = nullptr);

/// Stores a list of constraints in the drawing. If `target` is given, first changes this object to
/// meet its constraints, and then all objects that depend on it. If that is impossible, fails and
/// changes nothing.
Outcome store(EditContext& edit, std::vector<Constraint> list,
              std::optional<std::uint64_t> target = {});

/// Changes objects after each edit of a drawing, so that they meet their constraints again. Keeps a
/// list of the objects with constraints, since searching a million objects after each edit would
/// take long.
class Enforcer {
  public:
    /// Changes all objects that depend on the edited objects through constraints. UNDO takes these
    /// changes back together with the edit. Fails if a constraint can't be met.
    ///
    /// If a constraint has undone a part of the user's edit, returns a message that tells this,
    /// because users don't see constraints. Otherwise returns an empty text.
    Result<std::string> enforce(EditContext& edit);

  private:
    /// Reads the constraints of the drawing from its settings, and finds their objects.
    void read(const EditContext& edit);
    EntityIds changed_objects(const EditContext& edit) const;
    /// Removes constraints that this edit has brought back into effect, unless they are met. For
    /// example, a line with a constraint was joined into a polyline, for which the constraint was
    /// ignored. Now a cut makes the polyline a line again. The old constraint would suddenly move
    /// this line, so it is removed.
    void remove_unmet_revived(std::vector<Constraint>& list, const EditContext& edit,
                              const EntityIds& changed) const;

    std::optional<Props> settings_;  // the settings from which `list_` was read
    Result<std::vector<Constraint>> list_ = std::vector<Constraint>();
    Places places_;
};

}  // namespace quv::constraints
