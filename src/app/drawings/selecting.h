#pragma once

#include "commands/command.h"

namespace quv {

class App;

namespace selecting {

/// Selects objects that were picked on the canvas, together with their groups. `shift` tells
/// whether the Shift key was held.
void pick(App& app, Picks picked, bool shift);
/// Selects objects that a command has found. Leaves out hidden ones, since DELETE would erase them
/// unseen. Returns what to tell the user about the hidden objects, such as "2 are hidden."; an
/// empty text if there are none.
std::string select_shown(App& app, Picks objects);
/// Returns all visible objects that the selection filter lets through.
Picks all(const App& app);

}  // namespace selecting
}  // namespace quv
