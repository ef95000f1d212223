#pragma once

#include "commands/command.h"

namespace quv::commands {

/// An object that was taken apart. Its pieces follow those of the one before it.
struct Whole {
    EntityIndex index;
    std::size_t end;  // of its pieces
};

/// Replaces objects by their pieces. These lie where the objects did: on what these lay on, and
/// below what lay on them.
void replace_by_pieces(const StepContext& here, std::vector<Entity> pieces,
                       const std::vector<Whole>& wholes);

/// Replaces objects by a reference to the block that they have become. It lies where they did,
/// and others go on lying on their fills.
void replace_by_reference(const StepContext& here, const Picks& objects, Insert insert);

}  // namespace quv::commands
