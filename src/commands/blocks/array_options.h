#pragma once

#include "commands/command.h"

namespace quv::commands {

/// The array in this slot; null when there is none any more.
const Insert* array_at(const Document& document, EntityIndex index);

/// Changes an array until Enter. One that was just made may still fall apart into
/// separate objects.
enum class ArrayIs : std::uint8_t { New, Old };
/// `kind` is the place among the kinds of `ArrayDef`.
Conversation change_array(EntityIndex index, std::size_t kind, ArrayIs is);

}  // namespace quv::commands
