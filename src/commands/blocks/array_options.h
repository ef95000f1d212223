#pragma once

#include "commands/command.h"

namespace quv::commands {

/// Returns the block reference of the array with this index. Returns null if the array was erased
/// or is no array any more.
const Insert* array_at(const Document& document, EntityIndex index);

/// Whether an array was just made or is an older one. A new array can still be turned into separate
/// objects.
enum class ArrayIs : std::uint8_t { New, Old };
/// Lets the user change the values of an array until Enter is pressed. `kind` is the index of the
/// array's type in `ArrayDef::k`: 0 is rectangular, 1 polar and 2 along a path.
Conversation change_array(EntityIndex index, std::size_t kind, ArrayIs is);

}  // namespace quv::commands
