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

/// The file of our program, which another one may have replaced since.
std::string own_program();
/// Starts the very program that runs, whatever has become of its file.
inline constexpr std::string_view running_program = "/proc/self/exe";
/// Whether a file with this content can be a program of this system.
bool is_program(std::string_view content);
/// What follows the program's name where people read it; " for Windows" there.
inline constexpr std::string_view for_system = "";
/// Ends this process when it takes more memory or computes for longer.
void limit_own_process(std::size_t bytes, unsigned seconds);

/// Whether there is a program of this name to run.
bool has_program(std::string_view name);
/// Runs a program without a shell and waits for it. Who waits no longer ends it.
struct Finished {
    int status = 0;
    std::string output;
};
Result<Finished> run_program(const std::vector<std::string>& arguments,
                             const std::stop_token& stop = {});
/// Starts a program and lets it go.
Outcome start_program(const std::vector<std::string>& arguments);
/// Shows an address in the user's browser.
Outcome open_in_browser(const std::string& address);

/// When the system asks the program to end, `end` hears of it on a thread of its own. Who asks
/// again after some seconds ends a program that hangs, as if it had broken down. To be called
/// before threads start.
void when_asked_to_end(std::function<void()> end);

std::optional<std::string> environment(const std::string& name);

}  // namespace quv::platform
