#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>

namespace quv::platform {

/// What the program does last when it can't go on. Mostly it saves unsaved drawings.
struct CrashHandlers {
    /// Called when the connection to the display is lost, for example at the end of the user's
    /// session.
    std::function<void()> leave;
    /// Called after an exception that nothing has caught.
    std::function<void()> end;
    /// Called after a failed assertion or a fault such as an invalid address. Memory may be damaged
    /// then. Each call saves the n-th drawing in a new process with a single thread, so that one
    /// damaged drawing doesn't prevent the next. Returns false if there is no n-th drawing.
    std::function<bool(std::size_t n)> rescue;
    /// The file to which the program writes the function calls that led to the crash, for
    /// developers.
    std::filesystem::path trace = {};
};
/// Makes the program call these handlers from now on when it breaks down. A file that becomes too
/// large for the system is then an ordinary error: by default it would end the program.
void when_program_breaks_down(CrashHandlers handlers);

/// From now on an error that the display reports only goes to the log. By default the X library
/// ends the program, even after a harmless error: another program's window may be gone before our
/// answer reaches it. To be called again after a window was opened, since the window toolkit
/// restores the default.
void go_on_after_refused_requests();

}  // namespace quv::platform
