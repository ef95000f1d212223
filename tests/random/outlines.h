#pragma once

#include "random_edit.h"

// Checks commands with closed outlines, as a cutting machine needs them: OFFSET makes a copy beside
// them, JOIN puts their pieces together, and OVERKILL deletes copies that lie on one another.
namespace quv::random_edits {

void offset_outline(RandomEdit& t);
void join_outline(RandomEdit& t);
void clean_outlines(RandomEdit& t);

}  // namespace quv::random_edits
