#include "platform/x11_clipboard.h"

#include <chrono>
#include <optional>

#include "base/text.h"
#include "base/thread.h"
#include "platform/x11_clipboard_owner.h"

namespace quv::platform {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;
using Answer = std::optional<std::string>;

/// How many bytes `glance` returns. They are enough to tell what kind of text it is.
constexpr std::size_t glance_length = 100;

/// Reads the text that another program has in the clipboard, over a connection of its own.
class Reader {
  public:
    /// `patience` is the longest time to wait for each answer of the program that owns the text. Of
    /// a long text that comes in parts, only the first `enough` bytes or a little more are kept.
    explicit Reader(milliseconds patience, std::size_t enough = longest_text)
        : patience_(patience), enough_(enough) {}
    bool works() const { return x_.works(); }

    /// Returns the text in the clipboard: an empty one if the clipboard has no text, and nothing if
    /// the program that owns the clipboard doesn't answer.
    Answer read() {
        xcb_convert_selection(x_, x_.window, x_.clipboard, x_.utf8, x_.utf8, XCB_CURRENT_TIME);
        const XEvent event = wait_for(XCB_SELECTION_NOTIFY);
        if (!event) return {};
        const auto& notice = reinterpret_cast<const xcb_selection_notify_event_t&>(*event);
        if (notice.property == XCB_NONE) return "";
        const Property first = take_property();
        if (!first) return {};
        return first->type == x_.incremental ? read_parts() : std::string(bytes_of(first));
    }

  private:
    using Property = Reply<xcb_get_property_reply_t>;

    static constexpr std::size_t longest_text = std::size_t{1} << 30;

    static std::string_view bytes_of(const Property& property) {
        return {static_cast<const char*>(xcb_get_property_value(property.get())),
                static_cast<std::size_t>(xcb_get_property_value_length(property.get()))};
    }

    /// Reads the part of the text that has arrived, and deletes it. The deletion asks the program
    /// that owns the text for the next part.
    Property take_property() const {
        constexpr std::uint32_t everything = UINT32_MAX / 4;
        return Property(xcb_get_property_reply(
            x_,
            xcb_get_property(x_, 1, x_.window, x_.utf8, XCB_GET_PROPERTY_TYPE_ANY, 0, everything),
            nullptr));
    }

    Answer read_parts() {
        std::string text;
        while (text.size() < longest_text) {
            const XEvent event = wait_for(XCB_PROPERTY_NOTIFY);
            if (!event) return {};  // an incomplete text is no use
            const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(*event);
            if (change.state != XCB_PROPERTY_NEW_VALUE || change.atom != x_.utf8) continue;
            const Property part = take_property();
            if (!part) return {};
            if (bytes_of(part).empty()) return text;
            if (text.size() < enough_) text += bytes_of(part);
        }
        return {};
    }

    XEvent wait_for(int type) const {
        xcb_flush(x_);
        const auto deadline = steady_clock::now() + patience_;
        for (;;) {
            while (XEvent event{xcb_poll_for_event(x_)}) {
                if ((event->response_type & 0x7F) == type) return event;
            }
            const auto left =
                std::chrono::duration_cast<milliseconds>(deadline - steady_clock::now());
            if (left.count() <= 0 || !x_.works()) return nullptr;
            pollfd ready{xcb_get_file_descriptor(x_), POLLIN, 0};
            ::poll(&ready, 1, static_cast<int>(left.count()));
        }
    }

    XConnection x_;
    milliseconds patience_;
    std::size_t enough_;
};

/// Asks for the beginning of the text on a thread of its own. The thread waits up to a minute, even
/// if the answer is no longer needed: some programs crash if nobody is there to take their text.
std::future<Answer> ask_in_background() {
    std::promise<Answer> promise;
    std::future<Answer> answer = promise.get_future();
    const bool asks = start_detached_thread([promise = std::move(promise)]() mutable {
        Reader reader(std::chrono::minutes(1), glance_length);
        promise.set_value(reader.works() ? reader.read() : std::nullopt);
    });
    return asks ? std::move(answer) : std::future<Answer>();
}

}  // namespace

X11Clipboard::X11Clipboard() : owner_(std::make_unique<Owner>()) {}
X11Clipboard::~X11Clipboard() = default;

void X11Clipboard::set(std::string text) {
    begin({});
    finish(std::move(text));
}

void X11Clipboard::begin(std::string beginning) {
    if (owner_->works()) {
        owner_->begin(std::move(beginning));
    } else {
        own_text_ = std::make_shared<const std::string>(std::move(beginning));
    }
}

void X11Clipboard::finish(std::string text) {
    if (owner_->works()) {
        owner_->finish(std::move(text));
    } else {
        own_text_ = std::make_shared<const std::string>(std::move(text));
    }
}

std::shared_ptr<const std::string> X11Clipboard::get() const {
    if (!owner_->works()) return own_text_;
    if (const auto text = owner_->text()) return text;
    Reader reader(std::chrono::seconds(2));
    if (!reader.works()) return nullptr;
    const Answer text = reader.read();
    return text ? std::make_shared<const std::string>(clean_utf8(*text)) : nullptr;
}

std::optional<std::string> X11Clipboard::glance() {
    using namespace std::chrono_literals;
    if (!owner_->works()) return own_text_->substr(0, glance_length);
    if (const auto text = owner_->text()) return text->substr(0, glance_length);
    const auto answers_within = [this](milliseconds time) {
        return glance_.valid() && glance_.wait_for(time) == std::future_status::ready;
    };
    if (answers_within(0ms)) glance_ = {};  // the answer to an earlier `glance` is out of date
    if (!glance_.valid()) glance_ = ask_in_background();
    return answers_within(25ms) ? glance_.get() : std::nullopt;
}

bool X11Clipboard::can_outlive_program() const {
    return owner_->works() && owner_->can_outlive_program();
}
void X11Clipboard::hand_over() { owner_->hand_over(); }

}  // namespace quv::platform
