#pragma once

#include "commands/command.h"

namespace quv::commands {

/// The block that was typed; refuses a name that none has.
const BlockMap::Entry* named_block(const Answer& a);
/// Whether "?" was typed.
bool asks_for_names(const Answer& a);
/// Says which blocks there are; false when there are none that users know of.
bool say_names(const Answer& a);

/// A block of chosen objects, moved there by `way`. The drawing keeps them.
Block block_of(const Document& document, Picks chosen, P way);

}  // namespace quv::commands
