#pragma once

#include "platform/files.h"

// What a file is replaced by is written beside it first, under a name that nobody else uses:
// ".plan.quvcad.4120-0.tmp" was made by the process 4120.
namespace quv::platform {

fs::path folder_of(const fs::path& file);
fs::path temporary_name(const fs::path& target);
/// Whoever has this one has his turn with the file.
fs::path name_for_turns(const fs::path& target);
/// Deletes what replacements of the file have left that were killed, whether here or on another
/// machine.
void remove_leftovers(const fs::path& target);

}  // namespace quv::platform
