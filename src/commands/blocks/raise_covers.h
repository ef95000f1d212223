#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Moves references above all other objects if an edit has added a wipeout to their block. New
/// references to such a block lie there, too. `before` are the blocks before the edit.
///
/// Arrays of such a block rise, too. Texts that lie on these references stay on them. References to
/// other blocks that contain such a block stay where they are.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
