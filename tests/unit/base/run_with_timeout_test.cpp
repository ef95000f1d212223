#include "base/run_with_timeout.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

namespace quv {
namespace {

TEST(RunWithTimeout, GoesOnWithoutADiskThatDoesNotAnswer) {
    std::promise<int> answer;
    const std::shared_future<int> disk = answer.get_future().share();
    const auto ask = [disk] { return disk.get(); };
    EXPECT_EQ(run_with_timeout(ask), std::nullopt);
    EXPECT_EQ(run_with_timeout(ask), std::nullopt);
    // The first disk doesn't answer, but a call for another disk must still succeed. It is
    // repeated, since it may also take too long on a busy machine.
    while (run_with_timeout([] { return 5; }) != 5) {
    }
    while (unanswered > 2) std::this_thread::yield();

    EXPECT_EQ(unanswered, 2);
    answer.set_value(7);
    while (unanswered > 0) std::this_thread::yield();
    EXPECT_EQ(run_with_timeout(ask), 7);
}

#ifndef QUVCAD_SANITIZE  // the sanitizers need memory for each thread that they watch
TEST(RunWithTimeout, GoesOnWhenTheSystemHasNoThreadLeft) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto ask_without_threads = [] {
        const rlimit nothing{0, 0};
        ::setrlimit(RLIMIT_AS, &nothing);  // leaves no memory for the stack of a new thread
        ::_exit(run_with_timeout([] { return 5; }) == std::nullopt ? 0 : 1);
    };
    EXPECT_EXIT(ask_without_threads(), testing::ExitedWithCode(0), "");
}
#endif

}  // namespace
}  // namespace quv
