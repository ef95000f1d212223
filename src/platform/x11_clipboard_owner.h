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

/// Holds the text that this program has in the clipboard, and gives it to other programs. This runs
/// on a thread of its own, so that other programs get an answer even while this program is busy.
class X11Clipboard::Owner {
  public:
    Owner();
    ~Owner();

    bool works() const { return thread_.joinable(); }
    void begin(std::string beginning);
    void finish(std::string text);
    /// Returns the text that this program has put into the clipboard. `begin` puts only the
    /// beginning of a long text there, and `finish` later the whole text. In between, the result is
    /// only the beginning. Returns null if another program has taken the clipboard.
    std::shared_ptr<const std::string> text() const;

    bool can_outlive_program() const;
    void hand_over();

  private:
    using Request = xcb_selection_request_event_t;
    using Clock = std::chrono::steady_clock;
    /// A long text that is being sent to a window of another program. The other program deletes
    /// each part when it has read it, which asks for the next part.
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
    /// Answers a request of another program by writing into a property of its window. `target` is
    /// what the program asks for: the text, or the list of formats. Returns false if it asks for
    /// anything else.
    bool give(xcb_window_t window, xcb_atom_t target, xcb_atom_t property);
    bool give_each(xcb_window_t window, xcb_atom_t list);
    bool give_text(xcb_window_t window, xcb_atom_t property);
    void send_next_part(xcb_window_t window, xcb_atom_t property);
    void forget(xcb_window_t window);
    void forget_lost_text();
    /// Makes the thread look at `is_finished_` and `ends_` again.
    void wake();

    XConnection x_;
    mutable std::mutex mutex_;
    std::shared_ptr<const std::string> text_;
    bool is_finished_ = true;
    bool ends_ = false;
    // With these members, `hand_over` waits until the clipboard manager has the text, or until the
    // X server has sent no event for 3 seconds.
    std::condition_variable news_;
    bool is_handed_over_ = false;
    Clock::time_point last_sign_;

    std::list<Transfer> transfers_;  // only `thread_` uses `transfers_` and `waiting_`
    std::vector<Request> waiting_;   // requests that wait until the copied text is complete
    std::thread thread_;
};

}  // namespace quv::platform
