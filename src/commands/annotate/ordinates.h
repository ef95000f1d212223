#pragma once

#include "commands/command.h"

// Ordinate dimensions count from 0,0, not from an edge of what they belong to. Whoever takes them
// elsewhere hears how many show other numbers there.
namespace quv::commands {

/// Whether an object is one of those, once it is moved.
bool shows_other_number(const Entity& entity, const Affine& moved, const StyleContext& styles);
void tell_other_numbers(const Answer& a, std::ptrdiff_t count);
/// For objects of the drawing that are about to be moved or copied, or were so from there.
void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved);

}  // namespace quv::commands
