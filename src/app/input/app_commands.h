#pragma once

#include <string_view>

namespace quv {

/// Puts what the application does itself into the rows of the command table.
void put_app_commands();

/// Whether `App::start` does something with this name: not for a command that isn't built
/// yet.
bool can_start(std::string_view action);

}  // namespace quv
