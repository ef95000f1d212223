#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>

namespace quv::platform {

/// The last things that the program does when it can't go on.
struct CrashHandlers {
    /// Its display is gone, as when the user's session ends.
    std::function<void()> leave;
    /// Nobody has caught an exception.
    std::function<void()> end;
    /// An assertion, a library or a fault ends it, and its memory may be damaged. Saves the
    /// n-th thing worth it, in a process of its own with one thread, so that nothing keeps
    /// the others back; false: there are no more.
    std::function<bool(std::size_t n)> rescue;
    /// The file that then says where in the program that was, for whoever mends it.
    std::filesystem::path trace = {};
};
/// From now on a file that reaches the system's size limit is no such case, but an
/// error like others.
void when_program_breaks_down(CrashHandlers handlers);

/// From now on what the display refuses stands in the log. The X library would end the program, and
/// any other one can bring that about: by going away while its answer is still on its way. To be
/// said again whenever a window was opened, since the toolkit takes it back.
void go_on_after_refused_requests();

}  // namespace quv::platform
