#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Raises block references above all other objects if an edit has added the first wipeout to their
/// block. References that are added later are drawn above all other objects, too, and so the order
/// doesn't depend on what was done first. `before` are the blocks before the edit.
///
/// Arrays that repeat such a block are raised, too. Texts that lie on a raised reference stay above
/// it. References to other blocks that contain such a block are not raised.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
