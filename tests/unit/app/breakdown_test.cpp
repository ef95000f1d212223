#include "platform/breakdown.h"

#include <sys/resource.h>

#include <iostream>

#include "app/drawings/closing.h"
#include "files_fixture.h"

namespace quv {
namespace {

/// What would end the program happens in a process of its own.
struct Breakdown : FilesTest {
    Breakdown() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST_F(Breakdown, UnsavedDrawingsOutliveAnException) {
    const auto break_down = [&] {
        const rlimit no_dump{0, 0};
        ::setrlimit(RLIMIT_CORE, &no_dump);
        Typing t;
        t.type({"L", "0,0", "10,0", "20,0"});  // and the command still runs
        platform::when_program_breaks_down([&] {
            closing::end_at_once(t.app);
            std::cerr << objects_in(t.app.drawing().autosave->path) << " objects written aside\n";
            fs::remove_all(root);
        });
        std::thread([] { throw std::runtime_error("nobody expects this"); }).join();
    };
    EXPECT_DEATH(break_down(), "2 objects written aside\n(.|\n)*nobody expects this");
}

TEST_F(Breakdown, AFileAtTheSizeLimitIsAFailedSave) {
    const auto save_too_much = [&] {
        Typing t;
        t.type({"L", "0,0", "10,0", ""});
        platform::when_program_breaks_down([] {});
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
