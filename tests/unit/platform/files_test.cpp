/*
 * Checks that replace_file loses no version of a file, whatever goes wrong. Many tests let a save
 * fail, pause or end at its n-th file operation and raise n until the save finishes before
 * reaching it, so that each of its steps has its turn. These hooks and the abilities of the
 * simulated disk are global state, which the fixture resets after each test. Other tests fork
 * processes that act as a dying program, a competing writer or another user. The rest covers
 * permissions, links, unusual targets, leftovers and private folders.
 */
#include "platform/files.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <set>
#include <thread>

#include "base/text.h"
#include "platform/clock.h"
#include "platform/system_call.h"

namespace quv::platform {
namespace {

/// Gives each test an empty folder.
class Files : public testing::Test {
  protected:
    void SetUp() override {
        // The tests flush thousands of files to the disk. In a folder that is in memory, this takes
        // no time.
        const fs::path in_memory = "/dev/shm";
        const fs::path place = fs::exists(in_memory) ? in_memory : fs::temp_directory_path();
        std::string name = (place / "quvcad-test-XXXXXX").string();
        // mkdtemp writes the final name over the X's, so it needs the string's own buffer.
        ASSERT_NE(::mkdtemp(name.data()), nullptr);
        folder = name;
    }
    void TearDown() override {
        // All of these are global and would otherwise carry over into the next test. The failure
        // must be disarmed first, so that nothing below can run into it.
        fail_file_operation(0);
        does_what_it_reports_as_failed = false;
        disks_can = {};
        longest_wait = usual_wait;
        fs::remove_all(folder);
    }
    // Uses replace_file itself, so its operations would count as well. Tests therefore call it
    // before they arm a failure.
    fs::path make(const char* name, std::string_view content) const {
        EXPECT_TRUE(replace_file(folder / name, content));
        return folder / name;
    }
    // Includes the hidden names, so temporary files that were left behind show up. Sorted, since a
    // directory is listed in no particular order.
    std::vector<std::string> names() const {
        std::vector<std::string> result;
        for (const auto& entry : fs::directory_iterator(folder)) {
            result.push_back(entry.path().filename().string());
        }
        std::sort(result.begin(), result.end());
        return result;
    }
    // A failed read gives its reason in angle brackets. So a comparison simply fails with a
    // readable text, and tests can also expect a certain reason.
    static std::string content(const fs::path& path) {
        const Result<std::string> read = read_file(path);
        return read ? *read : "<" + read.reason() + ">";
    }
    // Returns only the permission bits and follows links. If there is no such file, the zeroed
    // struct gives 0.
    static mode_t mode(const fs::path& path) {
        struct stat info {};
        ::stat(path.c_str(), &info);
        return info.st_mode & 0777;
    }
    fs::path folder;
    // Read when the fixture is created, before a test can shorten the wait.
    const std::chrono::milliseconds usual_wait = longest_wait;
};

/// Runs a test on three kinds of disks: a disk that supports everything, one that can't exchange
/// two files, and one that has neither links nor locks.
template <class Test>
void on_every_disk(const Test& test) {
    const struct {
        const char* name;
        DiskAbilities abilities;
    } disks[]{{"own disk", {}},
              {"network disk", {.exchange = false}},
              {"simple disk", {.exchange = false, .link = false, .lock = false}}};
    for (const auto& [name, abilities] : disks) {
        SCOPED_TRACE(name);
        // replace_file consults this global, so the test itself needs no parameter for the disk.
        disks_can = abilities;
        test();
    }
    disks_can = {};
}

TEST_F(Files, WhateverFailsTheTargetIsTheOldFileOrTheNewOne) {
    const fs::path target = folder / "plan", backup = folder / "plan.bak";
    on_every_disk([&] {
        int step = 0;
        // Tries step 1, 2, 3 and so on. The loop ends with the first save that finishes before its
        // step comes up.
        for (bool reached = true; reached;) {
            make("plan", "old");
            make("plan.bak", "older");
            fail_file_operation(++step);
            const Outcome outcome = replace_file(target, "new", {.backup = backup});
            // The counter is 0 if the failure has occurred. It has to be read before the next line
            // resets it.
            reached = operations_until_failure == 0;
            fail_file_operation(0);
            const bool is_replaced = content(target) == "new";
            // A save may report a failure although the new file is already in place, for example
            // when a later step failed. The reverse is not allowed: if the old file is still
            // there, the save must say so.
            EXPECT_TRUE(is_replaced || (!outcome && content(target) == "old")) << step;
            // The backup changes only together with the target. Otherwise the older backup would
            // be lost for nothing.
            EXPECT_EQ(content(backup), is_replaced ? "old" : "older") << step;
            EXPECT_EQ(names(), (std::vector<std::string>{"plan", "plan.bak"})) << step;
        }
        // Guards the test itself: if the hook were not counting, the loop would end at once and
        // prove nothing.
        EXPECT_GT(step, 8);
    });
}

TEST_F(Files, WhatIsGivenUpReplacesNothing) {
    const fs::path target = folder / "plan", backup = folder / "plan.bak";
    // Saves in a fresh folder and cancels at the given step. Returns whether the save got as far
    // as that step.
    const auto give_up_at = [&](int step, bool had_old_file) {
        fs::remove_all(folder);
        fs::create_directory(folder);
        if (had_old_file) make("plan", "old");
        make("plan.bak", "older");
        Cancellation cancellation;
        bool is_cancelled = false;
        // cancel() tells whether it came in time. Everything below depends on that answer, which
        // must agree with what happened to the files.
        hold_file_operation(step, [&] { is_cancelled = cancellation.cancel(); });
        const Outcome outcome =
            replace_file(target, "new", {.backup = backup, .cancellation = &cancellation});
        const bool is_reached = operations_until_failure == 0;
        fail_file_operation(0);
        EXPECT_EQ(!outcome, is_cancelled) << step;
        // The target is missing only if there was none before and the save was cancelled.
        EXPECT_EQ(fs::exists(target), had_old_file || !is_cancelled) << step;
        if (fs::exists(target)) {
            EXPECT_EQ(content(target), is_cancelled ? "old" : "new") << step;
        }
        // Without an old file there is nothing to back up, so the older backup stays, just as
        // after a cancelled save.
        EXPECT_EQ(content(backup), is_cancelled || !had_old_file ? "older" : "old") << step;
        // The backup is always there, and the target makes two. More names would be temporary
        // files left behind.
        EXPECT_EQ(names().size(), fs::exists(target) ? 2u : 1u) << step;
        EXPECT_EQ(cancellation.cancel(), is_cancelled) << "or it is too late";
        return is_reached;
    };
    on_every_disk([&] {
        for (const bool had_old_file : {true, false}) {
            int step = 1;
            while (give_up_at(step, had_old_file)) ++step;
            EXPECT_GT(step, 6);
        }
    });
}

TEST_F(Files, OneThatWasGivenUpTakesNothingFromTheNext) {
    const fs::path target = folder / "plan";
    // Says yes to any old file, so each one that is replaced is kept under a name that starts with
    // "kept".
    const KeepRule keep_rule{[](const fs::path&) { return true; }, (folder / "kept").string(), ""};
    // Both saves run on one thread, the second within a callback of the first. The first can't go
    // on meanwhile, so waiting longer for it would gain nothing.
    longest_wait = std::chrono::milliseconds(1);
    on_every_disk([&] {
        int nexts = 0;
        // The first save is cancelled at its step `silent`, as if the disk didn't answer any more.
        // `later` steps after that, another user saves the same file. All combinations are tried.
        for (int silent = 1, later = 0;; ++later) {
            fs::remove_all(folder);
            fs::create_directory(folder);
            make("plan", "theirs");
            bool is_silent = false, saved = false;
            const auto save_next = [&] {
                saved = bool(replace_file(target, "next", {.keep_rule = keep_rule}));
            };
            Cancellation cancellation;
            // The callback cancels the first save and then either runs the second at once or arms
            // the hook again, so that it runs `later` operations further on. The cancelled save
            // continues after that and must do no harm.
            hold_file_operation(silent, [&] {
                is_silent = cancellation.cancel();
                later == 0 ? save_next() : hold_file_operation(later, save_next);
            });
            (void)replace_file(target, "given up",
                               {.keep_rule = keep_rule, .cancellation = &cancellation});
            fail_file_operation(0);
            // Either the save ended before this step, or it was too late to cancel. Both mean that
            // all steps worth trying are done.
            if (!is_silent) break;
            // `later` has gone past the end of the first save, so the second was not made. The
            // next round starts with the following step; -1 becomes 0 through the ++later of the
            // loop.
            if (!saved) {
                ++silent;
                later = -1;
                continue;
            }
            ++nexts;
            std::set<std::string> found;
            for (const std::string& name : names()) found.insert(content(folder / name));
            // If a disk has neither exchanges nor locks, the second save can't know that the first
            // one may still move a file.
            if (disks_can.exchange || disks_can.lock) {
                EXPECT_EQ(content(target), "next") << silent << " " << later;
            }
            // The version that was there before both saves must exist somewhere, under whatever
            // name.
            EXPECT_TRUE(found.contains("theirs")) << silent << " " << later;
        }
        EXPECT_GT(nexts, 20);
    });
}

TEST_F(Files, AWrongAnswerOfTheDiskLosesNoVersion) {
    const fs::path target = folder / "plan";
    const KeepRule keep_rule{[](const fs::path&) { return true; }, (folder / "kept").string(), ""};
    on_every_disk([&] {
        // With `true`, the operation is carried out and still reported as failed, as a network
        // disk may do when its answer gets lost.
        for (const bool is_done : {false, true}) {
            does_what_it_reports_as_failed = is_done;
            int step = 0;
            for (bool reached = true; reached;) {
                fs::remove_all(folder);
                fs::create_directory(folder);
                make("plan", "theirs");
                // Takes a name that a kept file might get. It must not be overwritten.
                make("kept1", "earlier");
                fail_file_operation(++step);
                const Outcome outcome = replace_file(target, "new", {.keep_rule = keep_rule});
                reached = operations_until_failure == 0;
                fail_file_operation(0);
                std::set<std::string> found;
                for (const std::string& name : names()) {
                    // Names with a leading dot are temporary and may be deleted later, so a
                    // version found only there counts as lost.
                    if (!name.starts_with('.')) found.insert(content(folder / name));
                }
                EXPECT_TRUE(found.contains("theirs") && found.contains("earlier")) << step;
                EXPECT_TRUE(content(target) == "new" || (!outcome && content(target) == "theirs"))
                    << step;
            }
            EXPECT_GT(step, 8);
        }
    });
}

/// The program may end at any step of a save. The old version must then still exist under its own
/// name or as a kept file. Files with temporary names don't count, since a later save deletes them.
TEST_F(Files, AProgramThatEndsAtAnyStepTakesNoVersionWithIt) {
    const fs::path target = folder / "plan";
    const KeepRule keep_rule{[](const fs::path&) { return true; }, (folder / "kept").string(), ""};
    on_every_disk([&] {
        int step = 0;
        for (bool ended = true; ended;) {
            fs::remove_all(folder);
            fs::create_directory(folder);
            make("plan", "theirs");
            ++step;
            // The hook is set in the child's own copy of the memory, so the parent's next call of
            // make() is not affected.
            const pid_t program = ::fork();
            if (program == 0) {
                // _exit ends the process on the spot, without destructors or other tidying, much
                // like a program that is killed.
                hold_file_operation(step, [] { ::_exit(1); });
                (void)replace_file(target, "new", {.keep_rule = keep_rule});
                ::_exit(0);
            }
            int status = 0;
            ::waitpid(program, &status, 0);
            // Status 0 means that the child completed its save before the step came up, so there
            // are no more steps to try.
            ended = status != 0;
            std::set<std::string> found;
            for (const std::string& name : names()) {
                if (!name.starts_with('.')) found.insert(content(folder / name));
            }
            // A half-written file would be neither of the two.
            EXPECT_TRUE(content(target) == "theirs" || content(target) == "new") << step;
            EXPECT_TRUE(found.contains("theirs")) << step;
        }
        EXPECT_GT(step, 8);
    });
}

TEST_F(Files, TheBackupIsTheFileAsItWasBeforeTheSave) {
    const fs::path target = make("plan", "1"), backup = folder / "plan.bak";
    // The second pass finds a backup already there and must replace it: in the end the plan holds
    // 3 and the backup 2.
    for (const char* next : {"2", "3"}) {
        const std::string before = content(target);
        ASSERT_TRUE(replace_file(target, next, {.backup = backup}));
        EXPECT_EQ(content(target), next);
        EXPECT_EQ(content(backup), before);
    }
    // A file that is new has no earlier version, so "fresh.bak" must not appear.
    ASSERT_TRUE(replace_file(folder / "fresh", "1", {.backup = folder / "fresh.bak"}));
    EXPECT_EQ(names(), (std::vector<std::string>{"fresh", "plan", "plan.bak"}));
}

TEST_F(Files, KeepsWhatOthersSavedWhileItWrote) {
    const fs::path target = make("plan", "old");
    // Stands for the version that this user has opened. A file with another time was saved by
    // somebody else.
    const auto known = fs::last_write_time(target);
    const KeepRule keep_rule{
        [&](const fs::path& file) { return fs::last_write_time(file) != known; },
        (folder / "plan-").string(), ".old"};
    // Returns a writer that first saves the version of somebody else and then delivers the new
    // content. So the foreign version arrives after replace_file has begun. `theirs` is captured
    // by value, since the parameter is gone when the writer runs; the text behind it must live
    // until then.
    const auto write_late = [&](std::string_view theirs) {
        return [&, theirs](const TakePiece& take) {
            if (!theirs.empty()) make("plan", theirs);
            take("new");
        };
    };
    Replacement done;
    // Nobody interferes here: the old file still has the known time, so it is replaced without
    // being kept.
    ASSERT_TRUE(replace_file(target, write_late(""), {.keep_rule = keep_rule, .report = &done}));
    EXPECT_TRUE(done.had_old_file && !done.kept_as);
    // Occupies the first number, so that the kept files must take 2 and then 3.
    make("plan-1.old", "taken");
    for (const char* place : {"plan-2.old", "plan-3.old"}) {
        const std::string theirs = std::string("for ") + place;
        ASSERT_TRUE(
            replace_file(target, write_late(theirs),
                         {.backup = folder / "bak", .keep_rule = keep_rule, .report = &done}));
        EXPECT_EQ(done.kept_as, folder / place);
        // The caller needs the time of its own new file to recognise it at the next save.
        EXPECT_EQ(done.time, fs::last_write_time(target));
        EXPECT_EQ(content(target), "new");
        EXPECT_EQ(content(folder / place), theirs);
    }
    // The old version is already kept under its own name, so no backup is written in addition.
    EXPECT_FALSE(fs::exists(folder / "bak")) << "one name is enough";
    // If a save fails, the old file stays in its place. So no copy of it is needed.
    ::chmod(target.c_str(), 0444);
    const std::vector<std::string> before = names();
    EXPECT_FALSE(replace_file(target, "newest", {.keep_rule = keep_rule}));
    EXPECT_EQ(names(), before);
}

// Sets the disk in the constructor, which runs before SetUp, so that the folder is already used
// with these abilities.
struct SavedAtOnce : Files, testing::WithParamInterface<DiskAbilities> {
    SavedAtOnce() { disks_can = GetParam(); }
    ~SavedAtOnce() override { disks_can = {}; }
};
INSTANTIATE_TEST_SUITE_P(Disks, SavedAtOnce,
                         testing::Values(DiskAbilities(), DiskAbilities{.exchange = false}));

TEST_P(SavedAtOnce, LosesNothing) {
    constexpr int saves = 80, most_ahead = 2;
    // The number of saves by each process. The faster process waits for the other one, so that both
    // save at the same time until the end.
    using Counters = std::array<std::atomic<int>, 2>;
    // Memory that stays common after fork(). With an ordinary variable each process would count in
    // its own copy and wait forever for the other.
    void* const shared = ::mmap(nullptr, sizeof(Counters), PROT_READ | PROT_WRITE,
                                MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(shared, MAP_FAILED);
    Counters& saved = *new (shared) Counters{};
    const fs::path plan = make("plan", "first");
    const auto first = fs::last_write_time(plan);
    std::vector<pid_t> writers;
    // The parent only forks and goes on with the loop. The two children save to the same plan and
    // leave through _exit, so neither reaches the checks below.
    for (const std::size_t self : {0, 1}) {
        const std::string name = self == 0 ? "a" : "b";
        writers.push_back(::fork());
        if (writers.back() != 0) continue;
        auto known = first;
        std::string to_be_found;  // own versions that the other process has replaced
        // Before a save, the process waits if it is too far ahead: with the other at 5 saves, it
        // stops once it has made 8.
        for (int i = 1; i <= saves; ++i) {
            while (saved[self] > saved[1 - self] + most_ahead) std::this_thread::yield();
            const KeepRule keep_rule{
                [&](const fs::path& file) { return fs::last_write_time(file) != known; },
                (folder / "kept").string(), ""};
            Replacement done;
            if (!replace_file(plan, name + std::to_string(i),
                              {.keep_rule = keep_rule, .report = &done})) {
                // Pretends to be finished, so that the other process doesn't wait for this one
                // forever.
                saved[self] = saves;
                ::_exit(1);
            }
            ++saved[self];
            // If a file was kept, the plan no longer held this process's last version, so the
            // other process had replaced that one and must have kept it. The first save has no
            // earlier version of its own.
            if (done.kept_as && i > 1) to_be_found += name + std::to_string(i - 1) + "\n";
            // From now on the version just written is the known one.
            known = *done.time;
        }
        // Written at the end under the name of the process, for the parent to read after both have
        // ended.
        make(name.c_str(), to_be_found);
        ::_exit(0);
    }
    for (const pid_t writer : writers) {
        int status = -1;
        ::waitpid(writer, &status, 0);
        ASSERT_EQ(status, 0);
    }
    ::munmap(shared, sizeof(Counters));
    // std::less<> allows a search by string_view without building a string.
    std::set<std::string, std::less<>> found;
    for (const std::string& name : names()) found.insert(content(folder / name));
    for (const char* name : {"a", "b"}) {
        const std::string versions = content(folder / name);
        for (const std::string_view version : split(versions, '\n')) {
            // The list ends with a line break, so an empty piece may be left over.
            EXPECT_TRUE(version.empty() || found.contains(version)) << version;
        }
    }
    // Unless the processes really got in each other's way, there would be few kept files and
    // little would have been tested.
    EXPECT_GT(found.size(), 10u);
}

TEST_F(Files, RemovesWhatAKilledReplacementLeft) {
    ManualClock clock;
    // A leftover has a leading dot, the name of the target or its backup, two numbers and ".tmp".
    // The names in `others` each miss one of these points and must stay.
    const char* const old_ones[]{".plan.12-0.tmp", ".plan.bak.12-1.tmp"};
    const char* const others[]{".plan.x.tmp", ".planned.12-0.tmp", "plan.12-0.tmp"};
    for (const auto& name : old_ones) make(name, "");
    for (const auto& name : others) make(name, "");
    const std::chrono::hours more_than_a_day(25);
    // The files above now look older than a day to the program, without any waiting.
    clock.advance(more_than_a_day);
    // Moves the time of this file along with the clock, so it counts as recent and might belong to
    // a save that is still running.
    fs::last_write_time(make(".plan.12-2.tmp", "of today"),
                        fs::file_time_type::clock::now() + more_than_a_day);
    // The save of "plan" does the cleaning.
    make("plan", "new");
    EXPECT_EQ(names(), (std::vector<std::string>{".plan.12-2.tmp", ".plan.x.tmp",
                                                 ".planned.12-0.tmp", "plan", "plan.12-0.tmp"}));
}

TEST_F(Files, AProtectedFileStaysAsItIs) {
    // Replacing a file by renaming needs only rights to the folder. So the write protection of the
    // file itself has to be respected on purpose.
    const fs::path target = make("plan", "old"), backup = make("plan.bak", "older");
    ::chmod(target.c_str(), 0444);
    const Outcome outcome = replace_file(target, "new", {.backup = backup});
    ASSERT_FALSE(outcome);
    EXPECT_EQ(outcome.reason(), "Permission denied");
    EXPECT_EQ(content(target), "old");
    EXPECT_EQ(content(backup), "older");
    EXPECT_EQ(names(), (std::vector<std::string>{"plan", "plan.bak"}));
}

TEST_F(Files, ModeAndLinksStay) {
    const fs::path target = make("plan", "old"), link = folder / "link";
    ::chmod(target.c_str(), 0640);
    // A save through a link must replace the file it points to, not the link. Otherwise the real
    // plan would silently stay old.
    fs::create_symlink("plan", link);
    ASSERT_TRUE(replace_file(link, "new"));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(content(target), "new");
    EXPECT_EQ(mode(target), 0640u);

    // The link points to a file that doesn't exist yet, which the save creates.
    fs::create_symlink("later", folder / "dangling");
    ASSERT_TRUE(replace_file(folder / "dangling", "x"));
    EXPECT_EQ(content(folder / "later"), "x");

    // A link to itself leads to no file, so the save must fail and not follow it endlessly.
    fs::create_symlink("loop", folder / "loop");
    EXPECT_FALSE(replace_file(folder / "loop", "x"));
}

/// Carries out `deed` as another user, in a separate process. Returns whether it succeeds. The user
/// also belongs to the group `other_group`.
template <class Deed>
bool does_as(uid_t user, gid_t own_group, gid_t other_group, const Deed& deed) {
    // A process that has given up its rights can't get them back, so a child does it and the test
    // keeps its own.
    const pid_t colleague = ::fork();
    if (colleague == 0) {
        // The user must come last: without administrator rights, the process could no longer
        // change its groups.
        const bool is_he =
            ::setgroups(1, &other_group) == 0 && ::setgid(own_group) == 0 && ::setuid(user) == 0;
        ::_exit(is_he && deed() ? 0 : 1);
    }
    int status = -1;
    ::waitpid(colleague, &status, 0);
    return status == 0;
}

TEST_F(Files, AColleaguesSaveLocksNobodyOut) {
    if (::geteuid() != 0) GTEST_SKIP() << "only the administrator can be somebody else";
    constexpr uid_t owner = 2001, colleague = 2002;
    constexpr gid_t team = 3001, private_group = 3002;
    struct Case {
        gid_t member_of;
        mode_t before;
        gid_t group;
        mode_t after;
    };
    // A member of the team can keep the group, so nothing changes. In the second case the
    // colleague can't give the file to the team. Its mode 0646 lets others write but the team only
    // read, and his own group now gets the 6 of the others.
    const Case cases[]{
        {team, 0660, team, 0660},
        {private_group, 0646, private_group, 0666},  // the new group gets the rights of all users
    };
    ::chmod(folder.c_str(), 0777);
    for (const Case& c : cases) {
        const fs::path plan = make("plan", "old");
        ASSERT_EQ(::chown(plan.c_str(), owner, team), 0);
        ::chmod(plan.c_str(), c.before);
        ASSERT_TRUE(does_as(colleague, private_group, c.member_of,
                            [&] { return bool(replace_file(plan, "new")); }));
        struct stat now {};
        ::stat(plan.c_str(), &now);
        // The replacement is a new file, so it belongs to whoever saved it.
        EXPECT_EQ(now.st_uid, colleague);
        EXPECT_EQ(now.st_gid, c.group);
        EXPECT_EQ(now.st_mode & 0777, c.after);
        fs::remove(plan);
    }
}

TEST_F(Files, ARefusedSaveLeavesNothing) {
    if (::geteuid() != 0) GTEST_SKIP() << "only the administrator can be somebody else";
    constexpr uid_t owner = 2001, colleague = 2002;
    const fs::path plan = make("plan", "old"), backup = folder / "plan.bak";
    ::chmod(plan.c_str(), 0666);
    ASSERT_EQ(::chown(plan.c_str(), owner, owner), 0);
    ::chmod(folder.c_str(), 01777);  // so users can only replace and delete their own files
    // The mode 0666 would let the colleague write into the file, but the folder doesn't let him
    // put another in its place. The save must notice this and leave neither a backup nor a
    // temporary file. A name that isn't taken yet is not forbidden.
    EXPECT_TRUE(does_as(colleague, colleague, colleague, [&] {
        return !replace_file(plan, "new", {.backup = backup}) && forbids_replacement(plan) &&
               !forbids_replacement(folder / "another");
    }));
    EXPECT_EQ(names(), std::vector<std::string>{"plan"});
    EXPECT_TRUE(does_as(owner, owner, owner, [&] {
        return !forbids_replacement(plan) && !only_its_owner_replaces(plan);
    }));
}

TEST_F(Files, FileSystemsWithoutPermissionsServe) {
    const fs::path plan = make("plan", "old");
    int refusals_that_matter = 0, step = 0;
    for (bool reached = true; reached;) {
        // Each round refuses one operation with the error of a file system that knows no
        // permissions.
        fail_file_operation(++step, std::errc::operation_not_permitted);
        const bool replaced = static_cast<bool>(replace_file(plan, "new"));
        reached = operations_until_failure == 0;
        refusals_that_matter += !replaced;
    }
    // The last round reached no failure, so step - 1 rounds had one, and in one of these the save
    // succeeded anyway. With 10 rounds, 9 had a failure and 8 saves were refused.
    EXPECT_EQ(refusals_that_matter, step - 2) << "all but that to set the mode";
}

TEST_F(Files, AccessListsStay) {
    // An access list in the format of the system: the version 2, followed by a type, permissions
    // and an id for each entry. The entries are the owner, the user 2005, the group, the mask of
    // permissions, and all other users.
    constexpr std::uint32_t nobody = 0xFFFFFFFF;
    const std::uint32_t list[]{2,      0x60001, nobody, 0x60002, 2005,  0x40004,
                               nobody, 0x60010, nobody, 0x00020, nobody};
    constexpr const char* name = "system.posix_acl_access";
    const fs::path plan = make("plan", "old");
    if (::setxattr(plan.c_str(), name, list, sizeof list, 0) == -1) {
        GTEST_SKIP() << "this file system has none";
    }
    ASSERT_TRUE(replace_file(plan, "new"));
    // One element longer than the list, so that a list which had grown would be noticed by its
    // size.
    std::uint32_t now[std::size(list) + 1]{};
    EXPECT_EQ(::getxattr(plan.c_str(), name, now, sizeof now), sizeof list);
    EXPECT_TRUE(std::equal(std::begin(list), std::end(list), now));
}

TEST_F(Files, LongNamesAndStrangeTargets) {
    // File names usually can't be longer than 255 bytes, so the temporary name can't simply be
    // this one with something added.
    const std::string longest(255, 'n');
    EXPECT_TRUE(replace_file(folder / longest, "x"));
    EXPECT_EQ(content(folder / longest), "x");
    EXPECT_FALSE(replace_file(folder, "x"));
    EXPECT_FALSE(replace_file(folder / "missing" / "plan", "x"));
    ASSERT_EQ(::mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(replace_file(folder / "pipe", "x"));
    EXPECT_EQ(content(folder / "pipe"), "<Not a regular file>");  // must not wait for a writer
    EXPECT_EQ(content(folder), "<Is a directory>");
    EXPECT_EQ(content(folder / "missing"), "<No such file or directory>");
    // Files in /proc report a size of 0, so reading must go on to the end and not rely on the
    // size.
    EXPECT_GT(content("/proc/self/status").size(), 100u);
}

TEST_F(Files, APrivateFolderIsOursAlone) {
    const fs::path wanted = folder / "saves";
    ASSERT_TRUE(private_folder(wanted));
    EXPECT_EQ(mode(wanted), 0700u);
    ::chmod(wanted.c_str(), 0777);
    // A folder that already exists is used again, but its rights are taken back to the owner
    // alone.
    EXPECT_EQ(*private_folder(wanted), wanted);
    EXPECT_EQ(mode(wanted), 0700u);

    // If a link or a file already has the wanted name, the program uses a folder with another name.
    fs::create_directory_symlink(wanted, folder / "link");
    // The other name is made unique for the user by adding the user id.
    const fs::path beside = folder / ("link-" + std::to_string(::geteuid()));
    EXPECT_EQ(*private_folder(folder / "link"), beside);
    EXPECT_EQ(mode(beside), 0700u);
    fs::remove(beside);
    // Now the second name is taken by a file as well. There is no third, so the call fails.
    make(beside.filename().c_str(), "");
    EXPECT_FALSE(private_folder(folder / "link"));
}

TEST_F(Files, PlainFilesInAFolder) {
    const fs::path file = make("a", "");
    fs::create_symlink("a", folder / "link");
    fs::create_directory(folder / "sub");
    EXPECT_TRUE(is_plain_file_in(file, folder));
    // The way through "sub" and back ends in the same folder, so the path has to be resolved
    // before it is compared.
    EXPECT_TRUE(is_plain_file_in(folder / "sub" / ".." / "a", folder));
    EXPECT_FALSE(is_plain_file_in(file, folder / "sub"));
    // A link is refused even though it points to a plain file in the same folder.
    EXPECT_FALSE(is_plain_file_in(folder / "link", folder));
    EXPECT_FALSE(is_plain_file_in(folder / "sub", folder));
    EXPECT_FALSE(is_plain_file_in(folder / "missing", folder));
}

}  // namespace
}  // namespace quv::platform
