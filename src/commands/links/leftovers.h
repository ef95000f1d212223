#pragma once

#include <string>

#include "model/edit.h"

// Removes blocks and styles that are left over from the old version of an attached drawing after a
// Reload.
namespace quv::commands {

/// Removes blocks and styles that came with the old version of an attached drawing and are no
/// longer needed: blocks that the new version doesn't have, and text and dimension styles. Blocks
/// and styles that the drawing still uses are not removed.
///
/// `name` is the name of the attached drawing, and `brought` has the blocks of its new version.
/// `before` are the settings before the new version was added.
///
/// `whole` is the whole drawing. It is needed while a sheet is edited, because the sheet alone
/// doesn't tell which blocks the model uses. If `whole` is null while a sheet is edited, nothing is
/// removed.
void remove_leftovers(EditContext& edit, const std::string& name, const BlockMap& brought,
                      const Props& before, const Document* whole);

}  // namespace quv::commands
