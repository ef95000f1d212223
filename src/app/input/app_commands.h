#pragma once

namespace quv {

/// Puts what the application does itself into the rows of the command table.
void put_app_commands();

}  // namespace quv
