#include "platform/x11_clipboard_owner.h"

#include <algorithm>
#include <system_error>

namespace quv::platform {
namespace {

/// Below the smallest limit that a server sets for one request.
constexpr std::size_t part_size = 250'000;

void put_property(const XConnection& x, xcb_window_t window, xcb_atom_t property, xcb_atom_t type,
                  std::string_view bytes) {
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, property, type, 8,
                        static_cast<std::uint32_t>(bytes.size()), bytes.data());
}

}  // namespace

X11Clipboard::Owner::Owner() {
    if (!x_.works()) return;
    try {
        thread_ = std::thread([this] { answer_requests(); });
    } catch (const std::system_error&) {
        // Without the thread nobody would be answered.
    }
}

X11Clipboard::Owner::~Owner() {
    if (!thread_.joinable()) return;
    // A message to our own window ends the thread.
    xcb_client_message_event_t end{};
    end.response_type = XCB_CLIENT_MESSAGE;
    end.format = 32;
    end.window = x_.window;
    end.type = x_.clipboard;
    xcb_send_event(x_, 0, x_.window, 0, reinterpret_cast<const char*>(&end));
    xcb_flush(x_);
    thread_.join();
}

void X11Clipboard::Owner::set(std::string text) {
    const std::lock_guard lock(mutex_);
    text_ = std::make_shared<const std::string>(std::move(text));
    xcb_set_selection_owner(x_, x_.window, x_.clipboard, XCB_CURRENT_TIME);
    xcb_flush(x_);
}

std::shared_ptr<const std::string> X11Clipboard::Owner::text() const {
    if (x_.clipboard_owner() != x_.window) return nullptr;
    const std::lock_guard lock(mutex_);
    return text_;
}

void X11Clipboard::Owner::answer_requests() {
    for (;;) {
        const XEvent event(xcb_wait_for_event(x_));
        if (!event || (event->response_type & 0x7F) == XCB_CLIENT_MESSAGE) return;
        handle(*event);
        xcb_flush(x_);
    }
}

void X11Clipboard::Owner::handle(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
        case XCB_SELECTION_REQUEST:
            answer(reinterpret_cast<const xcb_selection_request_event_t&>(event));
            break;
        case XCB_SELECTION_CLEAR: {
            const std::lock_guard lock(mutex_);
            // Unless we have taken it again since.
            if (x_.clipboard_owner() != x_.window) text_.reset();
            break;
        }
        case XCB_PROPERTY_NOTIFY: {
            const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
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

void X11Clipboard::Owner::answer(const xcb_selection_request_event_t& request) {
    // Old programs name no property and mean the one with the target's name.
    const xcb_atom_t property = request.property ? request.property : request.target;
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.time = request.time;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = give(request, property) ? property : XCB_NONE;
    xcb_send_event(x_, 0, request.requestor, 0, reinterpret_cast<const char*>(&notice));
}

bool X11Clipboard::Owner::give(const xcb_selection_request_event_t& request, xcb_atom_t property) {
    std::shared_ptr<const std::string> text;
    {
        const std::lock_guard lock(mutex_);
        text = text_;
    }
    if (!text || request.selection != x_.clipboard) return false;
    if (request.target == x_.targets) {
        const xcb_atom_t offered[] = {x_.targets, x_.utf8};
        xcb_change_property(x_, XCB_PROP_MODE_REPLACE, request.requestor, property, XCB_ATOM_ATOM,
                            32, 2, offered);
        return true;
    }
    if (request.target != x_.utf8) return false;
    if (text->size() <= part_size) {
        put_property(x_, request.requestor, property, request.target, *text);
        return true;
    }
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    xcb_change_window_attributes(x_, request.requestor, XCB_CW_EVENT_MASK, &events);
    const auto size = static_cast<std::uint32_t>(std::min<std::size_t>(text->size(), UINT32_MAX));
    xcb_change_property(x_, XCB_PROP_MODE_REPLACE, request.requestor, property, x_.incremental, 32,
                        1, &size);
    transfers_.push_back({request.requestor, property, request.target, std::move(text)});
    return true;
}

void X11Clipboard::Owner::send_next_part(xcb_window_t window, xcb_atom_t property) {
    const auto transfer = std::find_if(
        transfers_.begin(), transfers_.end(),
        [&](const Transfer& t) { return t.window == window && t.property == property; });
    if (transfer == transfers_.end()) return;
    const std::string_view rest = std::string_view(*transfer->text).substr(transfer->sent);
    const std::string_view part = rest.substr(0, part_size);
    put_property(x_, window, property, transfer->type, part);
    transfer->sent += part.size();
    if (part.empty()) transfers_.erase(transfer);  // an empty part ends the text
}

void X11Clipboard::Owner::forget(xcb_window_t window) {
    transfers_.remove_if([&](const Transfer& t) { return t.window == window; });
}

}  // namespace quv::platform
