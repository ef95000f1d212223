#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Raises block references above all other objects if an edit has added the first wipeout to their
/// block. If the wipeout is added first and the reference later, the new reference is drawn above
/// all other objects, too. So both orders give the same result. `before` are the blocks before the
/// edit.
///
/// Arrays that repeat such a block are raised, too. Texts that lie on a raised reference stay above
/// it. References to other blocks that contain such a block are not raised.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
