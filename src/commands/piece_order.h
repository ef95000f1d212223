#pragma once

#include "commands/command.h"

namespace quv::commands {

/// An object that was taken apart. Its pieces follow those of the one before it.
struct Whole {
    EntityIndex index;
    std::int32_t order;  // in which it was drawn
    std::size_t end;     // of its pieces
};

/// Lays the pieces where the wholes were: on what these lay on, and below what lay on them.
/// Neither the wholes nor the pieces are in the drawing then.
void keep_order(EditContext& edit, const StyleContext& styles, std::vector<Entity>& pieces,
                const std::vector<Whole>& wholes);

/// Replaces objects by a reference to the block that they have become. It lies where they did,
/// and others go on lying on their fills.
void replace_by_reference(EditContext& edit, const StyleContext& styles, const Picks& objects,
                          Insert insert);

}  // namespace quv::commands
