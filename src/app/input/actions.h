#pragma once

#include "commands/command.h"

namespace quv {

class App;

/// What a command's step asked of the application.
void carry_out(App& app, const AppAction& action);

}  // namespace quv
