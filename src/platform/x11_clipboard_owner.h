#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "platform/x11_clipboard.h"
#include "platform/xcb_connection.h"

namespace quv::platform {

/// Holds the clipboard's text and hands it to whoever asks, on a thread of its own:
/// others get their answer while the program is busy.
class X11Clipboard::Owner {
  public:
    Owner();
    ~Owner();

    bool works() const { return thread_.joinable(); }
    void set(std::string text);
    /// The text, while no other program has taken the clipboard.
    std::shared_ptr<const std::string> text() const;

  private:
    /// A text on its way to another program's window, which asks for the next part
    /// by deleting the one before.
    struct Transfer {
        xcb_window_t window;
        xcb_atom_t property, type;
        std::shared_ptr<const std::string> text;
        std::size_t sent = 0;
    };

    void answer_requests();
    void handle(const xcb_generic_event_t& event);
    void answer(const xcb_selection_request_event_t& request);
    bool give(const xcb_selection_request_event_t& request, xcb_atom_t property);
    void send_next_part(xcb_window_t window, xcb_atom_t property);
    void forget(xcb_window_t window);

    XConnection x_;
    mutable std::mutex mutex_;
    std::shared_ptr<const std::string> text_;
    std::list<Transfer> transfers_;  // used by the thread alone
    std::thread thread_;
};

}  // namespace quv::platform
