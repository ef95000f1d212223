#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Raises block references above all other objects if an edit has added a wipeout to their block. A
/// reference to such a block is also drawn above all others when it is new. `before` are the blocks
/// before the edit.
///
/// Arrays that repeat such a block are raised, too. Texts that lie on a raised reference stay above
/// it. References to other blocks that contain such a block are not raised.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
