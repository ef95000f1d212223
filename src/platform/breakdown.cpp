#include "platform/breakdown.h"

#include <X11/Xlib.h>
#include <signal.h>

#include <atomic>
#include <cstdlib>
#include <exception>
#include <utility>

namespace quv::platform {
namespace {

std::function<void()> last_act;

/// Only once: it may break down itself.
void act() {
    static std::atomic_flag begun;
    if (!begun.test_and_set()) last_act();
}

std::terminate_handler report_exception = nullptr;

}  // namespace

void when_program_breaks_down(std::function<void()> last) {
    last_act = std::move(last);
    ::XSetIOErrorHandler([](::Display*) -> int {
        act();
        std::_Exit(1);  // whatever else ends here would talk to the display
    });
    report_exception = std::set_terminate([] {
        act();
        report_exception();
    });
    // Both would end the program in the middle of a write, which reports them as well.
    for (const int signal : {SIGXFSZ, SIGPIPE}) ::signal(signal, SIG_IGN);
}

}  // namespace quv::platform
