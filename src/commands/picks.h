#pragma once

#include <functional>

#include "commands/command.h"
#include "model/groups.h"

namespace quv::commands {

// Commands don't change objects on locked layers. The user can also lock a layer while a command
// waits for the next answer, so commands check the chosen objects again before they edit them.

/// Returns those chosen objects whose layers are not locked now. Tells the user how many objects
/// were left out.
Picks still_editable(const StepContext& here, const Picks& picks);
inline Picks still_editable(const Answer& a, const Picks& picks) {
    return still_editable(a.here(), picks);
}
/// Returns the chosen objects without those on locked layers. Tells the user how many were skipped.
/// This is for commands that turn all chosen objects into one new thing, such as a group.
Picks without_locked(const Answer& a, const Picks& picks);
/// Whether an object that was picked earlier is on a locked layer now. If the layer is locked,
/// refuses the answer.
bool refuse_locked(const Answer& a, EntityIndex index);

/// Tells the user how many chosen objects the command skips because they are hidden.
void tell_hidden(const StepContext& here, const Picks& hidden);

/// Returns the objects that are visible at the current annotation scale. Tells the user how many
/// were left out. Commands that remove objects call this function, because the user wouldn't notice
/// that hidden objects disappear, too.
Picks shown_at_scale(const Answer& a, Picks picks);

/// Returns a function that applies a transform to an entity of this drawing. Several threads may
/// call the function at once.
std::function<void(Entity&)> transforming(const Document& document, const Affine& by);
/// Transforms objects. Tells the user how many ordinate dimensions show another number afterwards.
void transform_objects(const Answer& a, const Picks& picks, const Affine& by);
/// Returns copies of the chosen objects in ascending order of their indices, so that the copies
/// cover one another like the originals. Works on all cores.
std::vector<Entity> copies_of(const Document& document, Picks picks);
std::vector<Entity> copies_of(std::span<const Entity> objects);
/// Moves entities that are not part of a drawing yet by the vector `way`.
void move_all(std::vector<Entity>& objects, P way);

/// Selects all visible objects for which `accept` returns true.
void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept);

/// Returns a message such as "3 objects erased.", where `done` is "erased".
std::string count_message(std::size_t count, std::string_view done);

}  // namespace quv::commands
