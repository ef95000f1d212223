#pragma once

#include <string>

#include "model/edit.h"

// Removes what the old version of an attached drawing leaves behind after a Reload.
namespace quv::commands {

/// Removes blocks and styles that came with the old version of an attached drawing. A block goes if
/// the new version doesn't have it, and a style if the new version has brought a different one.
/// Whatever the drawing still uses stays.
///
/// `name` is the name of the attached drawing, and `brought` has the blocks of its new version.
/// `before` are the settings before the new version was added. `whole` is the whole drawing, which
/// is needed while a sheet is edited: the sheet alone doesn't tell what the model uses. If it is
/// null then, nothing is removed.
void remove_leftovers(EditContext& edit, const std::string& name, const BlockMap& brought,
                      const Props& before, const Document* whole);

}  // namespace quv::commands
