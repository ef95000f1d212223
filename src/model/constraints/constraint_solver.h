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

/// Whether a constraint has an effect now. A constraint is ignored while one of its objects is
/// erased or of the wrong kind. It is still kept, because UNDO may bring the object back.
bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source);
/// Whether an object meets a constraint. To be called only if the constraint has an effect
/// (`is_alive`).
bool is_met(const Constraint& constraint, const Entity& target, const Entity* source);
/// Returns the point of an object that a Coincident constraint can join to another object, such as
/// the centre of a circle. For a line, this is the second end if `end` is true, else the first.
P held_place(const Entity& entity, bool end);

/// Finds all objects that have constraints, and adds their indices in the document to `places`.
void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places);

/// An object that has to change to meet its constraints.
struct Solved {
    EntityIndex index;  // index of the object in the document
    Entity entity;      // the object after the change
    /// The constraint that has undone the user's edit of this object, wholly or in part. Empty if
    /// there is none.
    std::optional<Constraint> held_by = {};
};
/// Calculates how objects have to change after an edit to meet their constraints. Checks the
/// objects in `changed` and all objects that follow them. If `changed` is empty, checks all
/// objects.
///
/// Doesn't change the drawing, but may adapt constraints in `list`. For example, if the user has
/// rotated a parallel line by 180°, the line stays as it is, and the constraint stores the 180°.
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
    /// Changes all objects that depend on the edited objects through constraints. Fails if a
    /// constraint can't be met.
    ///
    /// Returns a message for the user if a constraint has undone a part of the edit, else an empty
    /// text.
    Result<std::string> enforce(EditContext& edit);

  private:
    /// Reads the constraints of the drawing from its settings, and finds their objects.
    void read(const EditContext& edit);
    EntityIds changed_objects(const EditContext& edit) const;
    /// Removes constraints that an edit has brought back into effect, but that aren't met. For
    /// example, a line with a constraint became part of a polyline, and a cut has made it a line
    /// again. The old constraint must not suddenly move this line.
    void remove_unmet_revived(std::vector<Constraint>& list, const EditContext& edit,
                              const EntityIds& changed) const;

    std::optional<Props> settings_;  // the settings from which `list_` was read
    Result<std::vector<Constraint>> list_ = std::vector<Constraint>();
    Places places_;
};

}  // namespace quv::constraints
