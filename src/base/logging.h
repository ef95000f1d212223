#pragma once

#include <string_view>

#include "base/result.h"

// Writes reports for developers to standard error, such as errors of libraries. Messages for the
// user appear in the program's window instead.
namespace quv::logging {

/// Reads two environment variables. Reports are written if QUVCAD_LOG is "info", "debug" or
/// "trace". They have colours if QUVCAD_LOG_STYLE is "always", none if it is "never", and otherwise
/// only on a terminal.
void set_up();

void info(std::string_view text);
/// Writes the reason of a failure to the log, and nothing after a success. For work that the user
/// hasn't asked for, such as saving the list of recent files: its failure must not disturb him.
void unless_done(const Outcome& outcome);

}  // namespace quv::logging
