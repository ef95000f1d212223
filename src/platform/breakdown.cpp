#include "platform/breakdown.h"

#include <X11/Xlib.h>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <utility>

#include "base/logging.h"
#include "base/text.h"
#include "base/thread.h"
#include "platform/fresh_heap.h"

namespace quv::platform {
namespace {

CrashHandlers crash_handlers;

/// Set by the first handler that runs. No other handler may start then, since the first one itself
/// may have broken down.
std::atomic_flag begun;
thread_local bool begun_here = false;
bool is_first() {
    if (begun.test_and_set()) return false;
    begun_here = true;
    return true;
}

std::terminate_handler report_exception = nullptr;

// --- after a signal ----------------------------------------------------------------

constexpr unsigned seconds_for_one = 30, seconds_for_all = 60;

/// Saves the n-th drawing in a process of its own. Returns whether there may be another drawing.
bool rescue(std::size_t n) {
    // The usual fork() would wait for the lock of the heap, which a crashed thread may hold
    // forever.
    const pid_t child = ::_Fork();
    if (child == -1) return false;
    if (child == 0) {
        ::alarm(seconds_for_one);  // ends this process if it hangs
        // An uncaught exception ends this child process without the usual report. The report would
        // use the heap, which may be damaged.
        std::set_terminate([] { ::_exit(0); });
        fresh_heap::begin();
        ::_exit(crash_handlers.rescue(n) ? 0 : 1);
    }
    int status = 0;
    while (::waitpid(child, &status, 0) == -1 && errno == EINTR) {
    }
    return !WIFEXITED(status) || WEXITSTATUS(status) == 0;
}

void rescue_all() {
    const std::time_t start = ::time(nullptr);
    for (std::size_t n = 0; rescue(n) && ::time(nullptr) - start < seconds_for_all; ++n) {
    }
}

/// Appends the call stack, the function calls that have led to the crash, to the trace file.
/// Doesn't use the heap. `addr2line -Cfpie PROGRAM OFFSET` gives the source line of a call in our
/// program.
void leave_trace() {
    ::alarm(seconds_for_one);  // ends the program if backtrace() waits forever for a lock
    const int file =
        ::open(crash_handlers.trace.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file == -1) return;
    std::array<void*, 100> calls{};
    const int count = ::backtrace(calls.data(), static_cast<int>(calls.size()));
    ::backtrace_symbols_fd(calls.data(), count, file);
    ::close(file);
}

void rescue_and_end(int signal) {
    if (is_first()) {
        rescue_all();
        leave_trace();
    } else if (!begun_here) {
        ::sleep(seconds_for_all);  // another thread saves the drawings and ends the program
    }
    ::signal(signal, SIG_DFL);
    ::raise(signal);
}

int note_refused_request(::Display* display, ::XErrorEvent* error) {
    char reason[200];
    ::XGetErrorText(display, error->error_code, reason, sizeof reason);
    logging::info(message("The display refuses request {}: {}", error->request_code, reason));
    return 0;
}

}  // namespace

void go_on_after_refused_requests() { ::XSetErrorHandler(note_refused_request); }

void when_program_breaks_down(CrashHandlers handlers) {
    crash_handlers = std::move(handlers);
    void* here = nullptr;
    ::backtrace(&here, 1);  // loads a library, which would be unsafe after a crash
    ::XSetIOErrorHandler([](::Display*) -> int {
        ::alarm(seconds_for_all);  // ends the program if it hangs
        if (is_first()) crash_handlers.leave();
        std::_Exit(1);  // without destructors, since these would use the lost display
    });
    report_exception = std::set_terminate([] {
        if (is_first()) {
            crash_handlers.end();
            leave_trace();
        }
        report_exception();
    });
    have_second_stack();
    struct sigaction action {};
    action.sa_handler = rescue_and_end;
    action.sa_flags = SA_ONSTACK;
    for (const int signal : {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL})
        ::sigaction(signal, &action, nullptr);
    // By default these signals end the program in the middle of a write: to a file that becomes too
    // large, or to a closed pipe. When they are ignored, the write returns an error.
    for (const int signal : {SIGXFSZ, SIGPIPE}) ::signal(signal, SIG_IGN);
}

}  // namespace quv::platform
