#pragma once

#include "platform/files.h"

// Names of temporary files. A save writes the new version beside the file that it replaces, under a
// name that no other program uses: process 4120 saves "plan.quvcad" as ".plan.quvcad.4120-0.tmp"
// first.
namespace quv::platform {

fs::path folder_of(const fs::path& file);
fs::path temporary_name(const fs::path& target);
/// Returns the name of a lock file, such as ".plan.quvcad.0-1.tmp" for `number` 1. All programs use
/// the same name, and the program that creates the file holds the lock.
fs::path common_name(const fs::path& target, std::size_t number);
/// Deletes temporary files that are more than a day old. They were left by interrupted saves of the
/// target or its backup, on this machine or another one.
void remove_leftovers(const fs::path& target);

}  // namespace quv::platform
