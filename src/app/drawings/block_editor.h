#pragma once

#include <string_view>

#include "commands/step.h"

namespace quv {

class App;

// The definition of a block, opened in the place of its drawing.
namespace block_editor {

void open(App& app, std::string_view name);
/// The drawing shows again, and with it what the block has become. False: the editor is still
/// open, or none was, as the user has been told.
bool close(App& app, CloseBlockEditor how);
/// Asks first when something has been changed, which nobody could bring back.
void discard(App& app);
/// Whether a block is open, for what has to wait until then; the user is told.
bool has_to_close_first(App& app);
/// Whether none is, for what needs one; the user is told.
bool is_not_open(App& app);

}  // namespace block_editor
}  // namespace quv
