#pragma once

#include "commands/command.h"

namespace quv {

class App;

namespace selecting {

/// Picks on the canvas, with the groups of the objects.
void pick(App& app, Picks picked, bool shift);
/// Objects at which nobody has pointed become the selection, without those that don't show:
/// DELETE would erase them unseen. What to say of these: "2 don't show."
std::string select_shown(App& app, Picks objects);
/// Every visible object that the selection filter lets through.
Picks all(const App& app);

}  // namespace selecting
}  // namespace quv
