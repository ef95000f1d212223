#pragma once

#include "commands/command.h"

namespace quv::commands {

/// Returns the block whose name the user has typed. Without such a block, refuses the answer and
/// returns null.
const BlockMap::Entry* named_block(const Answer& a);
/// Whether the user has typed "?" or nothing, to see the names of all blocks.
bool asks_for_names(const Answer& a);
/// Tells the user the names of all blocks, except names that the program has made up, such as
/// "*A1". Returns false if there are none.
bool say_names(const Answer& a);

/// Returns a block with copies of the chosen objects, moved by `way`. Doesn't change the drawing.
Block block_of(const Document& document, Picks chosen, P way);

}  // namespace quv::commands
