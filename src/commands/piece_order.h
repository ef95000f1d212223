#pragma once

#include "commands/command.h"

namespace quv::commands {

/// An object that is replaced by its pieces. The pieces of all objects stand in one list, in the
/// order of their objects.
struct Whole {
    EntityIndex index;
    std::size_t end;  // index after the last piece of this object
};

/// Replaces objects by their pieces. Areas that were covered by an object are covered by its
/// pieces, and areas that covered the object cover the pieces.
void replace_by_pieces(const StepContext& here, std::vector<Entity> pieces,
                       const std::vector<Whole>& wholes);

/// Replaces objects by one reference to the block that was made from them. The reference lies where
/// the objects lay, and what covered their fills covers the reference.
void replace_by_reference(const StepContext& here, const Picks& objects, Insert insert);

}  // namespace quv::commands
