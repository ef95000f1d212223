#pragma once

#include <string_view>

#include "commands/step.h"

namespace quv {

class App;

// The definition of a block, opened in the place of its drawing.
namespace block_editor {

void open(App& app, std::string_view name);
/// The drawing shows again, and with it what the block has become.
void close(App& app, CloseBlockEditor how);
/// Whether a block is open, for what has to wait until then; the user is told.
bool has_to_close_first(App& app);
/// Whether none is, for what needs one; the user is told.
bool is_not_open(App& app);

}  // namespace block_editor
}  // namespace quv
