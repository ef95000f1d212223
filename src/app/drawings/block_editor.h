#pragma once

#include <string_view>

#include "commands/step.h"

namespace quv {

class App;

// The block editor. It shows the objects of one block in place of the drawing, so that they can be
// edited.
namespace block_editor {

/// Opens the editor for the block with this name.
void open(App& app, std::string_view name);
/// Closes the block editor, saves or discards the changes of the block, and shows the drawing
/// again. Returns false if the editor was not open, or if it could not be closed. The user has been
/// told why.
bool close(App& app, CloseBlockEditor how);
/// Closes the block editor and discards the changes of the block. Asks first if there are changes,
/// since UNDO can't bring them back.
void discard(App& app);
/// Whether the block editor is open. If so, tells the user to close it first. For commands that
/// don't work in the editor.
bool has_to_close_first(App& app);
/// Whether the block editor is closed. If so, tells the user that it is not open. For commands that
/// need the editor.
bool is_not_open(App& app);

}  // namespace block_editor
}  // namespace quv
