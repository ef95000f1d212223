#pragma once

#include "model/constraints/constraints.h"
#include "model/edit.h"

// Lets objects follow one another. Each constraint moves, turns or resizes one object, its
// target, by what another one, its source, is now. So one pass from sources to targets
// meets them all.
namespace quv::constraints {

/// Said of objects that a constraint cannot take.
inline constexpr const char* misfit = "The selected geometry cannot accept this constraint.";

/// Whether a rule can lead from this object.
bool can_lead(Rule rule, const Entity& source);
/// Whether a rule can change this object.
bool can_follow(Rule rule, const Entity& target);

/// Whether the objects are there, of the kinds that the rule takes. One of them may have been
/// erased, cut or joined since: then the constraint waits for UNDO.
bool is_alive(const Constraint& constraint, const Entity* target, const Entity* source);
/// Whether a constraint that is alive holds as things stand.
bool is_met(const Constraint& constraint, const Entity& target, const Entity* source);
/// The point by which a coincidence that is alive holds an object.
P held_place(const Entity& entity, bool end);

/// Adds the places of the objects that the list names, unless they are known.
void find_objects(const Document& document, const std::vector<Constraint>& list, Places& places);

struct Solved {
    EntityIndex index;
    Entity entity;
    /// The object was edited itself, and this has taken that back, wholly or in part.
    std::optional<Constraint> held_by = {};
};
/// How objects have to follow those with the ids in `changed`, which must meet their own
/// constraints, too; without any id all constraints are met. One that cannot be is the
/// reason why nothing follows. Lines that were turned around may stay so, and the list says
/// then that they are parallel that way. `before` knows the objects as they were before the edit.
Result<std::vector<Solved>> solve(const Document& document, std::vector<Constraint>& list,
                                  const Places& places, EntityIds changed,
                                  const SlotHistory* before = nullptr);

/// Stores the list. With a target, the constraints on that object are met first; if they
/// cannot be, nothing has changed.
Outcome store(EditContext& edit, std::vector<Constraint> list,
              std::optional<std::uint64_t> target = {});

/// Finishes the edits of a drawing. It knows from one to the next where the objects of its
/// constraints stand: to look for them among a million others takes time.
class Keeper {
  public:
    /// Lets whatever depends on changed objects follow them, within the same edit; or says
    /// why that cannot be. Returns a sentence when constraints have taken the edit back, since
    /// nobody sees them.
    Result<std::string> follow(EditContext& edit);

  private:
    void read(const EditContext& edit);
    EntityIds changed_objects(const EditContext& edit) const;
    /// An edit may make of an object what it once was, as when a cut leaves a line of a
    /// polyline. What follows it again must not jump: such a constraint goes.
    void let_go_of_revived(std::vector<Constraint>& list, const EditContext& edit,
                           const EntityIds& changed) const;

    std::optional<Props> settings_;  // from which the list comes
    Result<std::vector<Constraint>> list_ = std::vector<Constraint>();
    Places places_;
};

}  // namespace quv::constraints
