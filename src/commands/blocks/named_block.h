#pragma once

#include "commands/command.h"

namespace quv::commands {

/// Returns the block whose name the user has typed. If there is no such block, refuses the answer
/// and returns null.
const BlockMap::Entry* named_block(const Answer& a);
/// Whether the user has typed "?" or just pressed Enter to see the names of all blocks.
bool asks_for_names(const Answer& a);
/// Tells the user the names of all blocks. Leaves out names that the program has made up, such as
/// "*A1". Returns false if no names are left.
bool say_names(const Answer& a);

/// Returns a new block with copies of the chosen objects, which are moved by the vector `way`.
/// Doesn't add the block to the drawing.
Block block_of(const Document& document, Picks chosen, P way);

}  // namespace quv::commands
