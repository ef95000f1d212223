#pragma once

#include "commands/command.h"

// Ordinate dimensions show a coordinate, which is measured from 0,0 and not from an edge of the
// object. So they may show another number after they are moved or copied. These functions tell the
// user how many dimensions show another number.
namespace quv::commands {

/// Whether an object is an ordinate dimension that shows another number after the transform
/// `moved`. If the transform makes everything `grown` times as large, a number that is `grown`
/// times as large counts as unchanged.
bool shows_other_number(const Entity& entity, const Affine& moved, const StyleContext& styles,
                        double grown = 1);
/// Tells the user that `count` ordinate dimensions show another number now. Says nothing if `count`
/// is 0.
void tell_other_numbers(const Answer& a, std::ptrdiff_t count);
/// Tells the user how many ordinate dimensions in `picks` show another number after the transform
/// `moved`. The objects in `picks` are not transformed yet. If the transform scales them, a number
/// that is scaled by the same factor counts as unchanged.
void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved);

}  // namespace quv::commands
