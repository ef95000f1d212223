#pragma once

#include "trial.h"

// Outlines as a machine cuts them: a copy beside them, put together from pieces, and
// without what was drawn twice.
namespace quv::random_edits {

void offset_outline(Trial& t);
void join_outline(Trial& t);
void clean_outlines(Trial& t);

}  // namespace quv::random_edits
