#pragma once

#include "commands/table.h"

namespace quv {

class App;

/// Carries out a command that has no conversation, or says that it is still missing.
void run_app_command(App& app, const commands::Row& row);

}  // namespace quv
