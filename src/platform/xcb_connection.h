#pragma once

#include <poll.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>
#include <string_view>

// A connection to the X server that the clipboard uses, beside that of the window toolkit. Errors
// arrive as events here and never end the program.
namespace quv::platform {

struct Freed {
    void operator()(void* memory) const { std::free(memory); }
};
template <class T>
using Reply = std::unique_ptr<T, Freed>;
using XEvent = Reply<xcb_generic_event_t>;

class XConnection {
  public:
    /// Opens the connection and creates an invisible window, which receives events of the
    /// clipboard.
    XConnection() : connection_(xcb_connect(nullptr, nullptr)) {
        if (!works()) return;
        clipboard = atom("CLIPBOARD");
        utf8 = atom("UTF8_STRING");
        incremental = atom("INCR");
        targets = atom("TARGETS");
        multiple = atom("MULTIPLE");
        pairs = atom("ATOM_PAIR");
        manager = atom("CLIPBOARD_MANAGER");
        save_targets = atom("SAVE_TARGETS");
        window = xcb_generate_id(connection_);
        const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data;
        const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_create_window(connection_, XCB_COPY_FROM_PARENT, window, screen->root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, screen->root_visual, XCB_CW_EVENT_MASK,
                          &events);
    }
    XConnection(const XConnection&) = delete;
    ~XConnection() { xcb_disconnect(connection_); }

    bool works() const { return xcb_connection_has_error(connection_) == 0; }
    operator xcb_connection_t*() const { return connection_; }

    xcb_window_t owner_of(xcb_atom_t selection) const {
        const Reply<xcb_get_selection_owner_reply_t> reply(xcb_get_selection_owner_reply(
            connection_, xcb_get_selection_owner(connection_, selection), nullptr));
        return reply ? reply->owner : XCB_NONE;
    }
    bool owns_clipboard() const { return owner_of(clipboard) == window; }

    xcb_window_t window = XCB_NONE;
    xcb_atom_t clipboard = XCB_NONE, utf8 = XCB_NONE, incremental = XCB_NONE, targets = XCB_NONE;
    xcb_atom_t multiple = XCB_NONE, pairs = XCB_NONE;
    // With these, the desktop's clipboard manager keeps a text when the program that copied it has
    // ended.
    xcb_atom_t manager = XCB_NONE, save_targets = XCB_NONE;

  private:
    xcb_atom_t atom(std::string_view name) const {
        const auto cookie =
            xcb_intern_atom(connection_, 0, static_cast<std::uint16_t>(name.size()), name.data());
        const Reply<xcb_intern_atom_reply_t> reply(
            xcb_intern_atom_reply(connection_, cookie, nullptr));
        return reply ? reply->atom : XCB_NONE;
    }
    xcb_connection_t* connection_;
};

}  // namespace quv::platform
