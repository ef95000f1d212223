#pragma once

#include "model/edit.h"

namespace quv::commands {

/// Blocks that were changed so that they hide now what lies below them: their references rise
/// above everything, as new ones do, and so do arrays of them. Texts that lie on them stay
/// there. Whatever else holds such a block stays where it is.
void raise_new_covers(EditContext& edit, const BlockMap& before);

}  // namespace quv::commands
