#include "platform/x11_clipboard.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/process.h"

namespace quv::platform {
namespace {

std::string long_text(std::size_t size) {
    std::string text;
    while (text.size() < size) text += std::to_string(text.size()) + " é\n";
    return text;
}

/// One test, since a display has one clipboard. The checks before a merge bring a
/// display.
TEST(X11Clipboard, LargeTextsPassBetweenPrograms) {
    if (!std::getenv("DISPLAY")) GTEST_SKIP() << "no display";
    X11Clipboard first, second;  // two connections are two programs to the server
    for (const std::size_t size : {0u, 10u, 250'000u, 500'000u, 60'000'000u}) {
        const std::string text = long_text(size);
        first.set(text);
        EXPECT_TRUE(*second.get() == text) << size;
        EXPECT_TRUE(*first.get() == text) << size;
    }
    // Readers that vanish in the middle of a transfer leave the owner at work.
    for (int i = 0; i < 3; ++i) {
        run_program({"timeout", "-s", "KILL", "0.05", "xclip", "-selection", "clipboard", "-o"});
    }
    EXPECT_TRUE(*second.get() == *first.get());
    second.set("taken over");
    EXPECT_EQ(*first.get(), "taken over");
}

}  // namespace
}  // namespace quv::platform
