/*
 * Serves this program's clipboard text to other X11 programs. Callers change `text_` and
 * `is_finished_` under `mutex_`, while one thread waits for X events and answers them. Requests
 * for the text stay in `waiting_` until it is complete, and are then answered by writing into a
 * property of the asking window. A long text goes out in parts, each sent when the other program
 * has deleted the one before. `hand_over` blocks its caller until the thread reports the end
 * through `news_`.
 */
#include "platform/x11_clipboard_owner.h"

#include <algorithm>
#include <system_error>

#include "base/thread.h"

namespace quv::platform {
namespace {

/// How many bytes of a text are sent in one request. Every X server accepts at least this many.
constexpr std::size_t part_size = 250'000;

void put_property(const XConnection& x, xcb_window_t window, xcb_atom_t property, xcb_atom_t type,
                  std::string_view bytes) {
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, property, type, 8,
                        static_cast<std::uint32_t>(bytes.size()), bytes.data());
}

template <std::size_t count>
void put_atoms(const XConnection& x, xcb_window_t window, xcb_atom_t property,
               const xcb_atom_t (&atoms)[count]) {
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_ATOM, 32, count,
                        atoms);
}

}  // namespace

X11Clipboard::Owner::Owner() {
    if (!x_.works()) return;
    try {
        thread_ = start_thread([this] { answer_requests(); });
    } catch (const std::system_error&) {
        // Without the thread `works` is false, and the text stays in this program.
    }
}

X11Clipboard::Owner::~Owner() {
    if (!thread_.joinable()) return;
    {
        // The flag must be set before `wake`, because the thread looks at it only after an event.
        // The thread uses the other members, so it must have ended before they are destroyed.
        const std::lock_guard lock(mutex_);
        ends_ = true;
    }
    wake();
    thread_.join();
}

// The thread blocks in `xcb_wait_for_event`, which has no time limit, so the window sends a
// message to itself. An event mask of 0 delivers it to the client that created the window.
// `handle` doesn't read the message's type.
void X11Clipboard::Owner::wake() {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = x_.window;
    message.type = x_.clipboard;
    xcb_send_event(x_, 0, x_.window, 0, reinterpret_cast<const char*>(&message));
    xcb_flush(x_);
}

void X11Clipboard::Owner::begin(std::string beginning) {
    // The lock covers both the new text and the claim to the clipboard. Otherwise
    // `forget_lost_text`, handling an earlier loss, could run between the two and delete the new
    // text.
    const std::lock_guard lock(mutex_);
    text_ = std::make_shared<const std::string>(std::move(beginning));
    is_finished_ = false;
    xcb_set_selection_owner(x_, x_.window, x_.clipboard, XCB_CURRENT_TIME);
    xcb_flush(x_);
}

void X11Clipboard::Owner::finish(std::string text) {
    {
        const std::lock_guard lock(mutex_);
        if (is_finished_) return;  // another text is in the clipboard by now
        text_ = std::make_shared<const std::string>(std::move(text));
        is_finished_ = true;
    }
    wake();
}

std::shared_ptr<const std::string> X11Clipboard::Owner::text() const {
    // `text_` stays set until the thread has handled the loss of the clipboard, so ownership is
    // checked first.
    if (!x_.owns_clipboard()) return nullptr;
    const std::lock_guard lock(mutex_);
    return text_;
}

bool X11Clipboard::Owner::can_outlive_program() const {
    return x_.owns_clipboard() && x_.owner_of(x_.manager) != XCB_NONE;
}

// The text must be complete before this call: until then the manager's requests for it would stay
// in `waiting_`.
void X11Clipboard::Owner::hand_over() {
    // The longest wait for the next request of the clipboard manager.
    constexpr std::chrono::seconds patience{3};
    std::unique_lock lock(mutex_);
    // The manager reads from this property which formats it should save, so it is written before
    // the request is sent.
    put_atoms(x_, x_.window, x_.save_targets, {x_.utf8});
    xcb_convert_selection(x_, x_.window, x_.manager, x_.save_targets, x_.save_targets,
                          XCB_CURRENT_TIME);
    xcb_flush(x_);
    last_sign_ = Clock::now();
    // Each event moves `last_sign_` on, so a long text may take more than 3 seconds in all. If the
    // last event came after 2 seconds, the wait that ends at 3 seconds is followed by one until 5.
    // Waiting releases the lock, which the thread needs.
    while (!is_handed_over_ && Clock::now() < last_sign_ + patience) {
        news_.wait_until(lock, last_sign_ + patience);
    }
}

void X11Clipboard::Owner::answer_requests() {
    for (;;) {
        const XEvent event(xcb_wait_for_event(x_));
        {
            const std::lock_guard lock(mutex_);
            last_sign_ = Clock::now();
            if (!event) is_handed_over_ = true;  // the X server is gone: ends `hand_over`
            if (!event || ends_) return news_.notify_all();
        }
        // The lock is released by now, since the functions called here take `mutex_` themselves.
        handle(*event);
        xcb_flush(x_);
    }
}

void X11Clipboard::Owner::handle(const xcb_generic_event_t& event) {
    // The mask removes the bit that marks events sent by a client: a client message from `wake`
    // arrives as 161, and 161 & 127 is 33, its plain type.
    switch (event.response_type & 0x7F) {
        case XCB_CLIENT_MESSAGE:  // `wake`: the copied text is complete, or the program ends
            answer_waiting();
            break;
        case XCB_SELECTION_REQUEST:
            waiting_.push_back(reinterpret_cast<const Request&>(event));
            answer_waiting();
            break;
        case XCB_SELECTION_CLEAR:
            forget_lost_text();
            // Requests that still wait are refused now, as `text_` is null. Otherwise they would
            // wait for a `finish` that has no effect any more.
            answer_waiting();
            break;
        case XCB_SELECTION_NOTIFY: {
            const std::lock_guard lock(mutex_);
            is_handed_over_ = true;
            news_.notify_all();
            break;
        }
        case XCB_PROPERTY_NOTIFY: {
            const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
            // The server also reports the values that this program writes. Only a deletion shows
            // that the other program has taken a part.
            if (change.state == XCB_PROPERTY_DELETE) send_next_part(change.window, change.atom);
            break;
        }
        case XCB_DESTROY_NOTIFY:
            forget(reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window);
            break;
        case 0:  // an error: the other program's window is gone
            forget(reinterpret_cast<const xcb_generic_error_t&>(event).resource_id);
            break;
    }
}

void X11Clipboard::Owner::forget_lost_text() {
    const std::lock_guard lock(mutex_);
    if (x_.owns_clipboard()) return;  // this program has taken the clipboard again
    text_.reset();
    // This makes a late `finish` do nothing, and lets `answer_waiting` clear the waiting requests.
    is_finished_ = true;
}

void X11Clipboard::Owner::answer_waiting() {
    bool is_finished = false;
    {
        // The flag is copied so that the lock is free again when `give_text` takes it.
        const std::lock_guard lock(mutex_);
        is_finished = is_finished_;
    }
    std::erase_if(waiting_, [&](const Request& request) {
        // The list of formats doesn't depend on the text, so it is given even while the text is
        // incomplete.
        if (!is_finished && request.target != x_.targets) return false;
        answer(request);
        return true;
    });
}

void X11Clipboard::Owner::answer(const Request& request) {
    // Old programs name no property for the answer. They look for it in the property with the same
    // name as the target.
    const xcb_atom_t property = request.property ? request.property : request.target;
    const bool given =
        request.selection == x_.clipboard && give(request.requestor, request.target, property);
    // The notice goes out after the property is written, and also after a refusal, so that the
    // other program doesn't wait in vain.
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.time = request.time;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = given ? property : XCB_NONE;
    xcb_send_event(x_, 0, request.requestor, 0, reinterpret_cast<const char*>(&notice));
}

bool X11Clipboard::Owner::give(xcb_window_t window, xcb_atom_t target, xcb_atom_t property) {
    if (target == x_.utf8) return give_text(window, property);
    if (target == x_.multiple) return give_each(window, property);
    if (target != x_.targets) return false;
    put_atoms(x_, window, property, {x_.targets, x_.multiple, x_.utf8});
    return true;
}

bool X11Clipboard::Owner::give_each(xcb_window_t window, xcb_atom_t list) {
    constexpr std::uint32_t most = 256;
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        x_, xcb_get_property(x_, 0, window, list, XCB_GET_PROPERTY_TYPE_ANY, 0, most), nullptr));
    if (!reply || reply->format != 32) return false;
    auto* const atoms = static_cast<xcb_atom_t*>(xcb_get_property_value(reply.get()));
    // The list holds pairs of a target and a property. With 5 atoms, `i` is 0 and 2, and the odd
    // last atom is ignored.
    for (std::uint32_t i = 0; i + 1 < reply->value_len; i += 2) {
        // A list within a list is refused, since it could name itself and recurse without end.
        const bool given = atoms[i] != x_.multiple && give(window, atoms[i], atoms[i + 1]);
        if (!given) atoms[i + 1] = XCB_NONE;
    }
    // The list is written back so that the other program sees which pairs failed: their property
    // is now `XCB_NONE`.
    xcb_change_property(x_, XCB_PROP_MODE_REPLACE, window, list, x_.pairs, 32, reply->value_len,
                        atoms);
    return true;
}

bool X11Clipboard::Owner::give_text(xcb_window_t window, xcb_atom_t property) {
    std::shared_ptr<const std::string> text;
    {
        const std::lock_guard lock(mutex_);
        text = text_;
    }
    if (!text) return false;
    if (text->size() <= part_size) {
        put_property(x_, window, property, x_.utf8, *text);
        return true;
    }
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    // Without these events the thread would learn neither that a part was deleted nor that the
    // window is gone. They are selected before the property is written, so that its deletion can't
    // be missed.
    xcb_change_window_attributes(x_, window, XCB_CW_EVENT_MASK, &events);
    const auto size = static_cast<std::uint32_t>(std::min<std::size_t>(text->size(), UINT32_MAX));
    xcb_change_property(x_, XCB_PROP_MODE_REPLACE, window, property, x_.incremental, 32, 1, &size);
    // The transfer shares ownership of the text, so a later `begin` can replace `text_` without
    // disturbing it.
    transfers_.push_back({window, property, x_.utf8, std::move(text)});
    return true;
}

void X11Clipboard::Owner::send_next_part(xcb_window_t window, xcb_atom_t property) {
    const auto transfer = std::find_if(
        transfers_.begin(), transfers_.end(),
        [&](const Transfer& t) { return t.window == window && t.property == property; });
    if (transfer == transfers_.end()) return;
    // A text of 600,000 bytes goes out as 250,000, 250,000 and 100,000 bytes. The next deletion
    // finds `sent` equal to the size, which gives the empty part.
    const std::string_view rest = std::string_view(*transfer->text).substr(transfer->sent);
    const std::string_view part = rest.substr(0, part_size);
    put_property(x_, window, property, transfer->type, part);
    transfer->sent += part.size();
    if (part.empty()) transfers_.erase(transfer);  // an empty part ends the text
}

void X11Clipboard::Owner::forget(xcb_window_t window) {
    // One window can have several transfers, for different properties. Removing them releases
    // their hold on the text.
    transfers_.remove_if([&](const Transfer& t) { return t.window == window; });
}

}  // namespace quv::platform
