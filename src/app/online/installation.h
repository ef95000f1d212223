#pragma once

#include <filesystem>
#include <string_view>

#include "app/online/update.h"

// Downloads and installs an update. These functions run on a worker thread. A downloaded program is
// written to disk only if its size and checksum are those that the server has announced.
namespace quv::updater {

/// Downloads the new program and replaces the file of the running program with it. Does nothing if
/// the file has been replaced already. Returns the path of the program.
Result<std::filesystem::path> download_and_install(const Update& update);

/// Checks a downloaded program and replaces the file `program` with it. At every moment the file is
/// either the old program or the new one, and its permissions stay. The old program stays beside it
/// as a backup.
Outcome install_program(const Update& update, std::string_view content,
                        const std::filesystem::path& program);

bool is_installed(const Update& update, const std::filesystem::path& program);
/// Deletes the files that earlier installations have left: the previous program, and temporary
/// files of installations that were interrupted.
void remove_leftovers(const std::filesystem::path& program);

/// Returns the path of the backup that an installation makes, such as "quvcad.old".
std::filesystem::path previous_program(std::filesystem::path program);

}  // namespace quv::updater
