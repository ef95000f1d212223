#pragma once

#include <string>

#include "model/edit.h"

// What an older version of an attached drawing has brought.
namespace quv::commands {

/// After a new version has come: the blocks that it no longer has go, and the styles that look
/// otherwise there now, unless something in the drawing still uses them. `before` are the
/// settings without what it brought. While a sheet is edited, only `whole` knows what the model
/// shows; without that, all stays.
void remove_leftovers(EditContext& edit, const std::string& name, const BlockMap& brought,
                      const Props& before, const Document* whole);

}  // namespace quv::commands
