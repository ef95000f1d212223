#include "platform/display_loss.h"

#include <X11/Xlib.h>

#include <cstdlib>
#include <utility>

namespace quv::platform {

void when_display_is_lost(std::function<void()> last) {
    static std::function<void()> act;
    act = std::move(last);
    ::XSetIOErrorHandler([](::Display*) -> int {
        act();
        std::_Exit(1);  // whatever else ends here would talk to the display
    });
}

}  // namespace quv::platform
