/*
 * Checks how the program starts and ends other programs, finds its own file, reacts to signals and
 * reads the time. The tests use real child processes, and two of them run this test program again.
 * A ManualClock replaces the time behind now() and today() for as long as it exists, so minutes
 * pass without waiting.
 */
#include "platform/process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <future>
#include <iostream>
#include <thread>

#include "platform/clock.h"

namespace quv::platform {
namespace {

TEST(Process, RunsProgramsWithoutAShell) {
    // A shell would expand or split these characters; unchanged output shows that none was
    // involved.
    const std::string odd = "$(echo no) \"'; *";
    const Result<Finished> echo = run_program({"printf", "%s", odd});
    ASSERT_TRUE(echo);
    EXPECT_EQ(echo->output, odd);
    EXPECT_EQ(echo->status, 0);
    EXPECT_EQ(run_program({"false"})->status, 1);
    EXPECT_EQ(run_program({"no-such-program"}).reason(), "No such file or directory");
    EXPECT_FALSE(start_program({"no-such-program"}));
    EXPECT_TRUE(start_program({"true"}));
}

TEST(Process, EndsAProgramForWhichNobodyWaits) {
    std::stop_source wait;
    std::thread impatient([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        wait.request_stop();
    });
    const Result<Finished> asked = run_program({"sleep", "1000"}, wait.get_token());
    impatient.join();
    // Left alone, sleep would end with 0. By the shell's convention, a program killed by SIGTERM
    // (15) gives 128 + 15 = 143.
    EXPECT_GT(asked->status, 128);
}

/// The test starts a copy of its own program. The copy renames its file and then starts itself
/// again, as after an update.
TEST(Process, StartsItselfAfterItsFileWasReplaced) {
    const std::filesystem::path program = own_program(), copy = program.string() + "-copy";
    if (program.filename().string().ends_with("-copy")) {
        const std::filesystem::path old = program.string() + ".old";
        std::filesystem::rename(program, old);
        EXPECT_EQ(own_program(), program);
        std::filesystem::remove(old);
        // Neither name exists any more, so running_program must reach the file in another way.
        // Listing the tests runs none, which ends the recursion.
        EXPECT_EQ(run_program({std::string(running_program), "--gtest_list_tests"})->status, 0);
        return;
    }
    std::filesystem::copy_file(program, copy, std::filesystem::copy_options::overwrite_existing);
    const auto inside =
        run_program({copy.string(), "--gtest_filter=Process.StartsItselfAfterItsFileWasReplaced"});
    EXPECT_EQ(inside->status, 0) << inside->output;
    // Also proves that the copy took the branch above, since only that removes it.
    EXPECT_FALSE(std::filesystem::exists(copy));
}

TEST(Process, SeveralSignalsAtOnceAskItOnceToEnd) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end_twice = [] {
        const rlimit no_dump{0, 0};
        ::setrlimit(RLIMIT_CORE, &no_dump);
        ManualClock clock;
        std::promise<void> asked;
        // A second call would make set_value throw. The 50 ms below leave time for that before the
        // expected message is written.
        when_asked_to_end([&] { asked.set_value(); });
        for (const int signal : {SIGTERM, SIGHUP}) ::kill(::getpid(), signal);
        asked.get_future().wait();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        std::cerr << "drawings are written aside";
        // Once a minute has passed on this clock, a further signal must abort the process.
        clock.advance(Seconds(60));
        ::kill(::getpid(), SIGTERM);
        ::sleep(60);
    };
    EXPECT_EXIT(end_twice(), testing::KilledBySignal(SIGABRT), "drawings are written aside");
}

TEST(Clock, StandsStillUntilAdvanced) {
    const Instant before = now();
    {
        ManualClock clock;
        const Instant start = now();
        const auto date = today();
        EXPECT_EQ(now(), start);
        clock.advance(Seconds(600));
        EXPECT_EQ(now() - start, std::chrono::minutes(10));
        EXPECT_EQ(today() - date, std::chrono::minutes(10));
    }
    EXPECT_LT(now() - before, std::chrono::minutes(10));
}

TEST(Clock, KnowsTheDayWhereTheUserIs) {
    const char* zone = std::getenv("TZ");
    // Copied, because setenv may invalidate what getenv returned.
    const std::string before = zone ? zone : "";
    const auto day_in = [](const char* zone) {
        ::setenv("TZ", zone, 1);
        ::tzset();
        return std::chrono::sys_days(calendar_day());
    };
    // POSIX signs are reversed: these zones are UTC+14 and UTC-12, 26 hours apart. At 11:00 UTC
    // the dates differ by two days, at 13:00 by one.
    const auto days = day_in("EAST-14") - day_in("WEST+12");
    EXPECT_GE(days.count(), 1);
    EXPECT_LE(days.count(), 2);
    zone ? ::setenv("TZ", before.c_str(), 1) : ::unsetenv("TZ");
    ::tzset();
}

}  // namespace
}  // namespace quv::platform
