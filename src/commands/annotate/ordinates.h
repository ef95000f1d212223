#pragma once

#include "commands/command.h"

// Ordinate dimensions count from 0,0, not from an edge of what they belong to. Whoever takes them
// elsewhere hears how many show other numbers there.
namespace quv::commands {

/// Whether an object is one of those, once it is moved. A number may have `grown` with all else.
bool shows_other_number(const Entity& entity, const Affine& moved, const StyleContext& styles,
                        double grown = 1);
void tell_other_numbers(const Answer& a, std::ptrdiff_t count);
/// For objects of the drawing that are about to be moved or copied, or were so from there. After
/// SCALE, all lengths have grown alike.
void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved);

}  // namespace quv::commands
