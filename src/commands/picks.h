#pragma once

#include <functional>

#include "commands/command.h"
#include "model/groups.h"

namespace quv::commands {

// Commands don't change objects on locked layers. The user can also lock a layer while a command
// waits for the next answer, so commands check the chosen objects again before they edit them.

/// Returns the chosen objects that are not on a locked layer now. Tells the user how many are.
Picks still_editable(const StepContext& here, const Picks& picks);
inline Picks still_editable(const Answer& a, const Picks& picks) {
    return still_editable(a.here(), picks);
}
/// Returns the chosen objects without those on locked layers, for a command that makes one thing of
/// them, such as a group. Tells the user how many were left out.
Picks without_locked(const Answer& a, const Picks& picks);
/// Whether an object that was picked earlier is on a locked layer now. If so, refuses the answer.
bool refuse_locked(const Answer& a, EntityIndex index);

/// Tells the user how many objects are left out because they don't show.
void tell_hidden(const StepContext& here, const Picks& hidden);

/// Returns the objects without those that the annotation scale hides, and tells the user how many
/// these are. Commands that remove objects need it: the user wouldn't see that hidden ones are
/// gone.
Picks shown_at_scale(const Answer& a, Picks picks);

/// Returns a function that transforms an entity of this drawing. Any thread may call it.
std::function<void(Entity&)> transforming(const Document& document, const Affine& by);
/// Transforms objects. Tells the user how many ordinate dimensions show another number afterwards.
void transform_objects(const Answer& a, const Picks& picks, const Affine& by);
/// Returns copies of objects, in the order in which these cover one another. Works on all cores.
std::vector<Entity> copies_of(const Document& document, Picks picks);
std::vector<Entity> copies_of(std::span<const Entity> objects);
/// Moves entities that are not in a drawing yet.
void move_all(std::vector<Entity>& objects, P way);

/// Selects all visible objects for which `accept` returns true.
void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept);

/// Returns a message such as "3 objects erased." For this one, `done` is "erased".
std::string count_message(std::size_t count, std::string_view done);

}  // namespace quv::commands
