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
/// Logs the reason if `outcome` is a failure. To be called after work that the user hasn't asked
/// for, such as saving the list of recent files. Messages about it would disturb him.
void log_if_failed(const Outcome& outcome);

}  // namespace quv::logging
