#include "platform/x11_clipboard.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/process.h"

namespace quv::platform {
namespace {

/// Needs a display; the checks before a merge bring one.
class X11ClipboardTest : public testing::Test {
  protected:
    void SetUp() override {
        if (!std::getenv("DISPLAY")) GTEST_SKIP() << "no display";
    }
};

std::string long_text(std::size_t size) {
    std::string text;
    while (text.size() < size) text += std::to_string(text.size()) + " é\n";
    return text;
}

TEST_F(X11ClipboardTest, LargeTextsPassBetweenTwoPrograms) {
    X11Clipboard first, second;  // two connections are two programs to the server
    for (const std::size_t size : {0u, 10u, 250'000u, 500'000u, 60'000'000u}) {
        const std::string text = long_text(size);
        first.set(text);
        EXPECT_TRUE(second.get() == text) << size;
        EXPECT_TRUE(first.get() == text) << size;
    }
    second.set("taken over");
    EXPECT_EQ(first.get(), "taken over");
}

TEST_F(X11ClipboardTest, AReaderThatVanishesLeavesTheOwnerAtWork) {
    X11Clipboard owner, reader;
    owner.set(long_text(60'000'000));
    for (int i = 0; i < 3; ++i) {
        // Cut short in the middle of the transfer.
        run_program({"timeout", "-s", "KILL", "0.05", "xclip", "-selection", "clipboard", "-o"});
    }
    EXPECT_EQ(reader.get().size(), owner.get().size());
}

}  // namespace
}  // namespace quv::platform
