#pragma once

#include "commands/command.h"

// Ordinate dimensions show a coordinate, which counts from 0,0 and not from an edge of the measured
// object. So they may show another number after they are moved or copied. These functions tell the
// user how many do.
namespace quv::commands {

/// Whether an object is an ordinate dimension that shows another number after the transform
/// `moved`. If everything is scaled, a number that is just `grown` times as large doesn't count.
bool shows_other_number(const Entity& entity, const Affine& moved, const StyleContext& styles,
                        double grown = 1);
/// Tells the user that `count` ordinate dimensions show another number now. Says nothing if it is 0.
void tell_other_numbers(const Answer& a, std::ptrdiff_t count);
/// Tells the user how many objects show another number after the transform `moved`. `picks` are the
/// objects before they are moved, or the originals of copies. If the transform scales them, a
/// number that is scaled by the same factor doesn't count.
void tell_other_numbers(const Answer& a, const Picks& picks, const Affine& moved);

}  // namespace quv::commands
