#pragma once

#include <functional>

#include "commands/command.h"
#include "model/groups.h"

namespace quv::commands {

// What lies on locked layers stays as it is. Layers can also be locked while a command waits
// for its next answer.

/// Of chosen objects, those that may be edited now. Says how many others there are.
Picks still_editable(const StepContext& here, const Picks& picks);
inline Picks still_editable(const Answer& a, const Picks& picks) {
    return still_editable(a.here(), picks);
}
/// The same for objects that become a part of something: the others are left out of it.
Picks without_locked(const Answer& a, const Picks& picks);
/// Whether an object that was picked before may not be edited any more: then the answer is
/// refused.
bool refuse_locked(const Answer& a, EntityIndex index);

/// Says how many would be changed, too, if they showed.
void tell_hidden(const StepContext& here, const Picks& hidden);

/// Without those that the annotation scale hides, for whoever makes objects vanish: nobody
/// would see it. Says how many those are.
Picks shown_at_scale(const Answer& a, Picks picks);

/// What transforms objects of a drawing as they show there; on any thread.
std::function<void(Entity&)> transforming(const Document& document, const Affine& by);
/// Says where ordinate dimensions show other numbers then.
void transform_objects(const Answer& a, const Picks& picks, const Affine& by);
/// Made on all cores, in the order in which they cover one another.
std::vector<Entity> copies_of(const Document& document, Picks picks);
std::vector<Entity> copies_of(std::span<const Entity> objects);
/// Objects that belong to no drawing yet.
void move_all(std::vector<Entity>& objects, P way);

/// Every visible object that `accept` takes becomes the selection.
void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept);

/// "3 objects erased."
std::string count_message(std::size_t count, std::string_view done);

}  // namespace quv::commands
