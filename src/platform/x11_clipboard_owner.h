#pragma once

#include <chrono>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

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
    void begin(std::string beginning);
    void finish(std::string text);
    /// The text or its beginning, while no other program has taken the clipboard.
    std::shared_ptr<const std::string> text() const;

    bool has_heir() const;
    void hand_over();

  private:
    using Request = xcb_selection_request_event_t;
    using Clock = std::chrono::steady_clock;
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
    void answer_waiting();
    void answer(const Request& request);
    /// Whether the property has got what the target asks for.
    bool give(xcb_window_t window, xcb_atom_t target, xcb_atom_t property);
    bool give_each(xcb_window_t window, xcb_atom_t list);
    bool give_text(xcb_window_t window, xcb_atom_t property);
    void send_next_part(xcb_window_t window, xcb_atom_t property);
    void forget(xcb_window_t window);
    void forget_lost_text();
    /// To the thread: there is something new to look at.
    void wake();

    XConnection x_;
    mutable std::mutex mutex_;
    std::shared_ptr<const std::string> text_;
    bool is_finished_ = true;
    bool ends_ = false;
    // Of the hand-over, and when anybody has last asked for something.
    std::condition_variable news_;
    bool is_handed_over_ = false;
    Clock::time_point last_sign_;

    std::list<Transfer> transfers_;  // these are used by the thread alone
    std::vector<Request> waiting_;   // for the end of the text
    std::thread thread_;
};

}  // namespace quv::platform
