#pragma once

#include "commands/command.h"

namespace quv {

class App;

/// Carries out an action that a command has asked of the application, such as a zoom.
void carry_out(App& app, const AppAction& action);

}  // namespace quv
