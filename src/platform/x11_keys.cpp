#include "platform/x11_keys.h"

#include <X11/Xlib.h>
#include <dlfcn.h>

#include <array>
#include <cstddef>

// The header that declares it wants those of the server's extensions, too.
extern "C" Display* glfwGetX11Display();

static bool window_is_destroyed = false;

/// Before each event the toolkit asks the X library whether the input method takes it. It reports a
/// press all the same, so Enter would come before the syllable that it completes, and Backspace
/// would also erase what was written before that. This function is found in place of the library's,
/// and hides such a press. One that the input method gives back comes as a new event. The toolkit
/// also passes over the end of its window.
extern "C" int XFilterEvent(XEvent* event, Window window) {
    using Filter = int (*)(XEvent*, Window);
    static const auto filter = reinterpret_cast<Filter>(dlsym(RTLD_NEXT, "XFilterEvent"));
    window_is_destroyed |= event->type == DestroyNotify;
    const bool is_press = event->type == KeyPress;
    const int taken = filter(event, window);
    if (taken && is_press) event->type = 0;
    return taken;
}

namespace quv::platform {

bool window_is_gone() { return window_is_destroyed; }

HeldKeys keys_held_now() {
    HeldKeys held;
    Display* display = glfwGetX11Display();
    if (!display) return held;
    std::array<char, 32> bits{};
    XQueryKeymap(display, bits.data());
    for (std::size_t key = 0; key < held.size(); ++key) held[key] = bits[key / 8] >> (key % 8) & 1;
    return held;
}

HeldButtons buttons_held_now() {
    HeldButtons held;
    Display* display = glfwGetX11Display();
    if (!display) return held;
    Window root = 0, child = 0;
    int x = 0, y = 0, in_x = 0, in_y = 0;
    unsigned mask = 0;
    XQueryPointer(display, DefaultRootWindow(display), &root, &child, &x, &y, &in_x, &in_y, &mask);
    held[0] = mask & Button1Mask;
    held[1] = mask & Button3Mask;
    held[2] = mask & Button2Mask;
    return held;
}

}  // namespace quv::platform
