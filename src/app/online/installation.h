#pragma once

#include <filesystem>
#include <string_view>

#include "app/online/update.h"

// What a worker does with an update that the user wants. A program from the web is
// written to disk only once it is known to be the one that was announced.
namespace quv::updater {

/// Downloads the program and replaces our own with it, unless it stands there already; where
/// that lies.
Result<std::filesystem::path> download_and_install(const Update& update);

/// The second half. The file is the old program or the new one at every moment, for the
/// same users; the old one stays beside it under another name.
Outcome install_program(const Update& update, std::string_view content,
                        const std::filesystem::path& program);

bool is_installed(const Update& update, const std::filesystem::path& program);
/// Deletes what earlier installations have left, also those that were killed.
void remove_leftovers(const std::filesystem::path& program);

/// "quvcad.old"
std::filesystem::path previous_program(std::filesystem::path program);

}  // namespace quv::updater
