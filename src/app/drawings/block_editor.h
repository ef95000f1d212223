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

}  // namespace block_editor
}  // namespace quv
