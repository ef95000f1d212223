#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>

namespace quv::platform {

/// Functions that the program calls when it can't go on and has to end. Most of them save the
/// unsaved drawings.
struct CrashHandlers {
    /// Called when the connection to the display is lost, for example at the end of the user's
    /// session.
    std::function<void()> leave;
    /// Called after an uncaught exception.
    std::function<void()> end;
    /// Called after a failed assertion or a fault such as an invalid address. Memory may be damaged
    /// then. Each call saves the n-th drawing in a new process with a single thread, so that one
    /// damaged drawing doesn't prevent the next. Returns false if there is no n-th drawing.
    std::function<bool(std::size_t n)> rescue;
    /// The file to which the program writes the function calls that led to the crash, for
    /// developers.
    std::filesystem::path trace = {};
};
/// Sets the functions that the program calls when it breaks down. Also changes what happens when a
/// file becomes too large for the system: the write returns an error. By default, it would end the
/// program.
void when_program_breaks_down(CrashHandlers handlers);

/// From now on, errors that the X server reports only go to the log. By default, the X library ends
/// the program after each such error. Even harmless ones occur: another program's window may be
/// gone before our answer reaches it. To be called again after a window was opened, since the
/// window toolkit restores the default.
void go_on_after_refused_requests();

}  // namespace quv::platform
