#pragma once

#include "platform/files.h"

// What a file is replaced by is written beside it first, under a name that nobody else uses:
// ".plan.quvcad.4120-0.tmp" was made by the process 4120.
namespace quv::platform {

fs::path folder_of(const fs::path& file);
fs::path temporary_name(const fs::path& target);
/// The same for all programs: ".plan.quvcad.0-1.tmp". Whoever has made that file may go ahead.
fs::path common_name(const fs::path& target, std::size_t number);
/// Deletes what replacements of the file have left that were killed, whether here or on another
/// machine.
void remove_leftovers(const fs::path& target);

}  // namespace quv::platform
