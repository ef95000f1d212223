#include "platform/x11_clipboard.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/process.h"
#include "platform/xcb_connection.h"

namespace quv::platform {
namespace {

std::string long_text(std::size_t size) {
    std::string text;
    while (text.size() < size) text += std::to_string(text.size()) + " é\n";
    return text;
}

/// Plays the part of a desktop's clipboard manager, which keeps the text of a program that is about
/// to end.
class Manager {
  public:
    Manager() {
        xcb_set_selection_owner(x_, x_.window, x_.manager, XCB_CURRENT_TIME);
        xcb_flush(x_);
        thread_ = std::thread([this] { keep(); });
    }
    std::string kept() {
        thread_.join();
        return kept_;
    }

  private:
    void keep() {
        const XEvent event(xcb_wait_for_event(x_));
        const auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
        kept_ = *X11Clipboard().get();
        xcb_selection_notify_event_t done{};
        done.response_type = XCB_SELECTION_NOTIFY;
        done.requestor = request.requestor;
        done.selection = request.selection;
        done.target = request.target;
        done.property = request.property;
        xcb_send_event(x_, 0, request.requestor, 0, reinterpret_cast<const char*>(&done));
        xcb_flush(x_);
    }

    XConnection x_;
    std::string kept_;
    std::thread thread_;
};

/// Waits up to ten seconds until a condition is true. Returns whether it has become true. The X
/// server needs some time to tell each program who owns the clipboard.
template <class Condition>
bool comes_true(const Condition& condition) {
    for (int tries = 0; tries < 1000; ++tries) {
        if (condition()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

/// There is only one test, since a display has only one clipboard. `.ci/run` starts a display for
/// it.
TEST(X11Clipboard, LargeTextsPassBetweenPrograms) {
    // This connection stays open during the whole test. When an X server loses its last connection,
    // it restarts, and may lose new connections.
    const XConnection display;
    if (!display.works()) GTEST_SKIP() << "no display";
    X11Clipboard first, second;  // the server takes them for two programs
    for (const std::size_t size : {0u, 10u, 250'000u, 500'000u, 60'000'000u}) {
        const std::string text = long_text(size);
        first.set(text);
        EXPECT_TRUE(*second.get() == text) << size;
        EXPECT_TRUE(*first.get() == text) << size;
        EXPECT_TRUE(comes_true([&] {
            const auto beginning = second.glance();
            return beginning && text.starts_with(*beginning) && beginning->empty() == text.empty();
        }));
    }
    // If a program that is reading the clipboard ends in the middle, the owner must still serve
    // others.
    for (int i = 0; i < 3; ++i) {
        (void)run_program(
            {"timeout", "-s", "KILL", "0.05", "xclip", "-selection", "clipboard", "-o"});
    }
    EXPECT_TRUE(*second.get() == *first.get());
    second.set("taken over");
    EXPECT_TRUE(comes_true([&] { return *first.get() == "taken over"; }));

    // If the text is still being written, other programs wait for it. They give up after a while.
    first.begin("Once");
    EXPECT_EQ(*first.get(), "Once");
    EXPECT_EQ(second.get(), nullptr);
    EXPECT_EQ(second.glance(), std::nullopt);
    std::thread late([&] { EXPECT_EQ(*second.get(), "Once upon a time"); });
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    first.finish("Once upon a time");
    late.join();
    first.begin("late");
    EXPECT_EQ(*first.get(), "late");  // shows that the server knows the new owner
    second.set("newer");
    first.finish("late text");
    EXPECT_TRUE(comes_true([&] { return *first.get() == "newer"; }));

    const std::string text = long_text(1'000'000);
    first.set(text);
    EXPECT_FALSE(first.can_outlive_program());
    Manager manager;
    EXPECT_TRUE(
        comes_true([&] { return first.can_outlive_program() && !second.can_outlive_program(); }));
    first.hand_over();
    EXPECT_TRUE(manager.kept() == text);
}

}  // namespace
}  // namespace quv::platform
