#include "platform/breakdown.h"

#include <malloc.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <iostream>
#include <set>

#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/autosave.h"
#include "app/files/recovery.h"
#include "base/job.h"
#include "base/tasks.h"
#include "files_fixture.h"

#include <X11/Xlib.h>  // stands last, as its macros break the headers above

namespace quv {
namespace {

/// Tests that crash the program. Each crash happens in a process of its own.
struct Breakdown : FilesTest {
    Breakdown() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST_F(Breakdown, UnsavedDrawingsOutliveAnException) {
    const auto break_down = [&] {
        const rlimit no_dump{0, 0};
        ::setrlimit(RLIMIT_CORE, &no_dump);
        Typing t;
        t.type({"L", "0,0", "10,0", "20,0"});  // LINE is still running
        const auto end = [&] {
            closing::end_after_crash(t.app);
            std::cerr << objects_in(t.app.drawing().autosave->path) << " objects written aside\n";
            fs::remove_all(root);
        };
        platform::when_program_breaks_down({.end = end});
        std::thread([] { throw std::runtime_error("nobody expects this"); }).join();
    };
    EXPECT_DEATH(break_down(), "2 objects written aside\n(.|\n)*nobody expects this");
}

TEST_F(Breakdown, WhatIsBeingMadeOutlivesTheDisplay) {
    const auto lose_display = [&] {
        Typing t;
        t.type({"SPL", "0,0", "10,0", "20,9"});
        const auto leave = [&] {
            closing::end_without_display(t.app);
            std::cerr << objects_in(t.app.drawing().autosave->path) << " object written aside";
            fs::remove_all(root);
        };
        platform::when_program_breaks_down({.leave = leave});
        ::XSetIOErrorHandler(nullptr)(nullptr);
    };
    EXPECT_EXIT(lose_display(), testing::ExitedWithCode(1), "1 object written aside");
}

#ifndef QUVCAD_SANITIZE  // the sanitizers end the program as soon as it damages the heap
/// Damages the heap, so that the next `malloc` aborts the program while it holds the lock of the
/// heap. To do so, writes beyond the end of a memory block, where the heap notes how much memory is
/// left. The heap only uses its lock once a second thread has run.
void abort_with_broken_heap() {
    std::thread([] {}).join();
    constexpr std::size_t size = 100'000;
    void* volatile last = nullptr;
    for (int i = 0; i < 100; ++i) last = std::malloc(size);
    auto* beyond = static_cast<volatile char*>(last) + ::malloc_usable_size(last);
    for (int i = 0; i < 8; ++i) beyond[i] = -1;
    last = std::malloc(size);
}
#endif
int use_up_the_stack(int depth) {
    volatile int here[1000];
    here[depth % 1000] = depth;
    return depth < 0 ? 0 : use_up_the_stack(depth + 1) + here[0];
}

void use_up_the_stack_of_the_pool() {
    tasks::discard(0, [] { use_up_the_stack(0); });
    ::sleep(60);  // the thread in the pool crashes the program long before
}

TEST_F(Breakdown, AllDrawingsOutliveDamageBesideEarlierAutosaves) {
    const struct {
        void (*strike)();
        int signal;
    } cases[]{{std::abort, SIGABRT},
#ifndef QUVCAD_SANITIZE
              {abort_with_broken_heap, SIGABRT},
#endif
              {[] { std::thread(std::abort).join(); }, SIGABRT},
              {[] { ::raise(SIGSEGV); }, SIGSEGV},
              {[] { use_up_the_stack(0); }, SIGSEGV},
              {[] { Job<int>("Test", [] { return use_up_the_stack(0); }).take(); }, SIGSEGV},
              {use_up_the_stack_of_the_pool, SIGSEGV}};
    for (const auto& [strike, signal] : cases) {
        const auto break_down = [strike = strike] {
            const rlimit no_dump{0, 0};
            ::setrlimit(RLIMIT_CORE, &no_dump);
            Typing t;
            t.type({"L", "0,0", "10,0", ""});
            recovery::autosave_at_once(t.app);
            t.type({"L", "0,0", "10,0", ""});
            tabs::open_new(t.app);
            t.type({"L", "0,0", "10,0", "20,0", "30,0", "40,0", ""});
            tabs::open_new(t.app);
            t.type({"L", "0,0", "10,0", "20,0", "30,0"});  // LINE is still running
            platform::when_program_breaks_down(
                {.rescue = [&](std::size_t n) { return recovery::rescue(t.app, n); },
                 .trace = autosave::trace_file()});
            strike();
        };
        EXPECT_EXIT(break_down(), testing::KilledBySignal(signal), "");
        // The crashed process has created its folders inside `root`.
        std::multiset<std::size_t> rescued;
        fs::path folder;
        std::string trace;
        for (const auto& entry : fs::recursive_directory_iterator(root)) {
            if (entry.path().extension() == ".txt") trace = content(entry.path());
            if (entry.path().extension() != ".quvcad") continue;
            rescued.insert(objects_in(entry.path()));
            folder = entry.path().parent_path();
        }
        EXPECT_EQ(rescued, (std::multiset<std::size_t>{1, 2, 3, 4}));
        EXPECT_NE(trace.find(signal == SIGABRT ? "(abort+" : "test_app("), trace.npos) << trace;
        const Variable there("TMPDIR", folder.parent_path());
        EXPECT_EQ(autosave::files_of_ended_programs({}).size(), 3u);  // one for each drawing
        for (const auto& entry : fs::directory_iterator(root)) fs::remove_all(entry);
    }
}

TEST_F(Breakdown, AFileAtTheSizeLimitIsAFailedSave) {
    const auto save_too_much = [&] {
        Typing t;
        t.type({"L", "0,0", "10,0", ""});
        platform::when_program_breaks_down({});
        const rlimit tiny{100, 100};
        ::setrlimit(RLIMIT_FSIZE, &tiny);
        t.app.drawing().path = root / "plan.quvcad";
        files::save(t.app);
        finish_jobs(t.app);
        const bool stays =
            t.app.drawing().has_unsaved_changes() && !fs::exists(root / "plan.quvcad");
        std::cerr << t.last_line() << (stays ? ", and the drawing stays" : "") << '\n';
        fs::remove_all(root);
        std::_Exit(0);
    };
    EXPECT_EXIT(save_too_much(), testing::ExitedWithCode(0),
                "Saving drawing failed: File too large, and the drawing stays");
}

}  // namespace
}  // namespace quv
