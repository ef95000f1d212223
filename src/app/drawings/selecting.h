#pragma once

#include "commands/command.h"

namespace quv {

class App;

namespace selecting {

/// Picks on the canvas, with the groups of the objects.
void pick(App& app, Picks picked, bool shift);
/// Every visible object that the selection filter lets through.
Picks all(const App& app);

}  // namespace selecting
}  // namespace quv
