#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Raises block references above all other objects if an edit has added the first wipeout to their
/// block. The result is the same as if the references had been inserted after the wipeout was
/// added. `before` has the blocks as they were before the edit.
///
/// An array whose items are references to this block is raised, too. Texts that lie on a raised
/// reference stay above it. If the block with the new wipeout is nested in another block,
/// references to this outer block are not raised.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
