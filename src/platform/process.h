#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace quv::platform {

int process_id();

/// Returns the path from which the program was started. After an update, the file there may be
/// another version.
std::string own_program();
/// A path that always leads to the running program, even if its file was renamed or deleted.
/// Starting this path starts the same version once more.
inline constexpr std::string_view running_program = "/proc/self/exe";
/// Whether a file with this content is a program that can run on this system.
bool is_program(std::string_view content);
/// What follows the program's name in texts for the user. Empty on this system, and " for Windows"
/// on Windows.
inline constexpr std::string_view system_suffix = "";
/// Limits the memory and the computing time of this process. Larger requests for memory then fail,
/// and the system ends the process when its time is over.
void limit_own_process(std::size_t bytes, unsigned seconds);

/// Whether a program of this name is installed.
bool has_program(std::string_view name);
/// How a program has ended, and what it has written to standard output.
struct Finished {
    int status = 0;
    std::string output;
};
/// Runs a program without a shell and waits for its end. `stop` ends the program.
Result<Finished> run_program(const std::vector<std::string>& arguments,
                             const std::stop_token& stop = {});
/// Starts a program and doesn't wait for its end.
Outcome start_program(const std::vector<std::string>& arguments);
/// Shows an address in the user's browser.
Outcome open_in_browser(const std::string& address);

/// Calls `end` on a thread of its own when the system asks the program to end, for example at
/// logout. If the program still runs after ten seconds and the system asks once more, the program
/// seems to hang. It is then aborted, which saves the drawings as after a crash. To be called
/// before other threads start.
void when_asked_to_end(std::function<void()> end);

std::optional<std::string> environment(const std::string& name);

}  // namespace quv::platform
