#pragma once

#include "commands/command.h"

namespace quv::commands {

/// The objects handed over that may be edited; none for any other input.
Picks editable_picks(const Answer& a);

/// Takes the objects handed over that may be edited. Anything else is refused.
/// False when the command has nothing to work on and should end:
///
///     while (picks.empty()) {
///         Answer a = co_await ask_objects;
///         if (!take_picks(a, picks)) co_return;
///     }
bool take_picks(const Answer& a, Picks& picks);

void transform_objects(EditContext& edit, const Picks& picks, const Affine& by);

/// Every visible object that `accept` takes becomes the selection.
void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept);

/// "3 objects erased."
std::string count_message(std::size_t count, std::string_view done);

}  // namespace quv::commands
