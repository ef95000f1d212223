#pragma once

#include "model/constraints/constraints.h"
#include "model/edit.h"

// Changes objects after each edit so that they meet their constraints again. For example, a line
// stays parallel to another line, and a circle stays at the end of a line. Each constraint changes
// one object, its target. Some constraints have a second object, the source, which the target
// follows. `constraint_solver.cpp` explains the method with an example.
namespace quv::constraints {

/// The message if the selected objects are of the wrong kinds for a constraint, such as two circles
/// for a Parallel constraint.
inline constexpr const char* misfit = "The selected geometry cannot accept this constraint.";

/// Whether an object can be the source of a constraint with this rule.
bool can_lead(Rule rule, const Entity& source);
/// Whether an object can be the target of a constraint with this rule.
bool can_follow(Rule rule, const Entity& target);

/// Whether a constraint is alive: its objects exist, and are of the right kinds, such as a circle
/// and a line for a Tangent constraint. If an object was erased, or joined into a polyline, the
/// constraint is no longer alive. It is kept but ignored, because UNDO may bring the object back.
bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source);
/// Whether the target meets a constraint now. To be called only for constraints that are alive
/// (`is_alive`).
bool is_met(const Constraint& constraint, const Entity& target, const Entity* source);
/// Returns the point of an entity that a Coincident constraint joins to a point of another entity.
/// For a line, this is the second end if `end` is true, else the first. For a circle it is the
/// centre.
P held_place(const Entity& entity, bool end);

/// Finds all objects that are the source or the target of a constraint in `list`, and adds their
/// slots, which are their indices in `document`, to `places`. Searches only for objects that aren't
/// in `places` yet.
void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places);

/// An object that has to change so that constraints are met.
struct Solved {
    EntityIndex index;  // slot of the object
    Entity entity;      // the object after the change
    /// The constraint that has undone the user's own edit of this object, wholly or in part. Absent
    /// if there is none.
    std::optional<Constraint> held_by = {};
};
/// Calculates how objects have to change after an edit, so that all constraints are met. Checks the
/// edited objects, whose ids are `changed`, and all objects that depend on them through
/// constraints. If `changed` is empty, checks all objects with constraints. Fails if a constraint
/// can't be met.
///
/// Doesn't change the drawing, but may change `list`: if the user has turned a line around, so that
/// it is parallel in the opposite direction, the line keeps this direction, and its Parallel
/// constraint is adapted. `before` has the edited objects in their state before the edit.
Result<std::vector<Solved>> solve(const Document& document, std::vector<Constraint>& list,
                                  const Places& places, EntityIds changed,
                                  const SlotHistory* before = nullptr);

/// Stores a list of constraints in the drawing. If `target` is given, first changes this object and
/// all objects that depend on it through constraints, so that they meet their constraints. If that
/// is impossible, fails and changes nothing.
Outcome store(EditContext& edit, std::vector<Constraint> list,
              std::optional<std::uint64_t> target = {});

/// Changes objects after each edit of a drawing, so that they meet their constraints again.
/// Remembers the slots of objects with constraints from one edit to the next, since a search among
/// a million objects takes time.
class Enforcer {
  public:
    /// Changes all objects that depend on the edited objects through constraints, as a part of the
    /// same edit. Fails if a constraint can't be met. If a constraint has undone a part of the
    /// edit, returns a message that tells this, because users don't see constraints. Otherwise
    /// returns an empty text.
    Result<std::string> enforce(EditContext& edit);

  private:
    /// Reads the constraints of the drawing, which are stored as one of its settings, and finds
    /// their objects.
    void read(const EditContext& edit);
    EntityIds changed_objects(const EditContext& edit) const;
    /// Removes constraints that were ignored so far, would be in force again after this edit, but
    /// aren't met. For example, a line with a constraint is joined into a polyline, for which the
    /// constraint is ignored. Later a cut makes this polyline a line again. If the old constraint
    /// stayed, it would suddenly move objects.
    void remove_unmet_revived(std::vector<Constraint>& list, const EditContext& edit,
                              const EntityIds& changed) const;

    std::optional<Props> settings_;  // the settings from which `list_` was read
    Result<std::vector<Constraint>> list_ = std::vector<Constraint>();
    Places places_;
};

}  // namespace quv::constraints
