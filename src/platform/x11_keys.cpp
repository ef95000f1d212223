/*
 * Asks the X server, over GLFW's display, which keys and pointer buttons are down at this moment;
 * without a display, none are.
 */
#include "platform/x11_keys.h"

#include <X11/Xlib.h>

#include <array>
#include <cstddef>

// Declared here, since GLFW's own header for this function needs headers of X extensions.
extern "C" Display* glfwGetX11Display();

namespace quv::platform {

HeldKeys keys_held_now() {
    HeldKeys held;
    Display* display = glfwGetX11Display();
    if (!display) return held;
    std::array<char, 32> bits{};
    XQueryKeymap(display, bits.data());
    // Each byte holds eight keys, lowest bit first: key 38 is bit 6 of byte 4.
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
    // X numbers the middle button 2 and the right one 3.
    held[1] = mask & Button3Mask;
    held[2] = mask & Button2Mask;
    return held;
}

}  // namespace quv::platform
