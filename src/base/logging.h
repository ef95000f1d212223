#pragma once

#include <string_view>

#include "base/result.h"

// The log on standard error, for reports of the libraries below us. What concerns
// the user goes to the message log of the program instead.
namespace quv::logging {

/// Reads QUVCAD_LOG (reports show with "info", "debug" and "trace") and QUVCAD_LOG_STYLE
/// ("always", "never", else colours only on a terminal).
void set_up();

void info(std::string_view text);
/// For what is done beside the user's work, as a list of recent files: he isn't disturbed when
/// it fails.
void unless_done(const Outcome& outcome);

}  // namespace quv::logging
