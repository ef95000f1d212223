/*
 * Tests how drawings survive a crash: the autosave writes them into a folder, and a later program
 * offers them and opens them. Each Typing object plays one running program, and destroying it
 * without saving plays the crash. All of them live in one process and so share one process id,
 * which is part of the file names. The usual path is autosave_now, then a new Typing, then offered
 * or recover_first, and finally a save, which removes the autosaves that are no longer needed.
 * Jobs do the writing and opening, so finish_jobs stands before the checks.
 */
#include <unistd.h>

#include "app/dialogs/notice.h"
#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "base/text.h"
#include "files_fixture.h"

namespace quv {
namespace {

struct Recovery : FilesTest {
    // This folder lies below the test root, so one test can delete it together with the root and
    // expect the autosave to create it again.
    fs::path folder = *autosave::folder();

    // An interval of 1e-9 minutes is 60 nanoseconds, so the autosave is due at once. The interval
    // is set back afterwards so that later steps don't find it due again.
    void autosave_now(App& app) const {
        app.files->autosave_minutes = 1e-9;
        recovery::autosave_when_due(app);
        finish_jobs(app);
        app.files->autosave_minutes = 0;
    }
    /// Writes an autosave with some lines, such as a program leaves behind when it crashes.
    static void leave(const fs::path& file, std::size_t objects) {
        std::string text;
        for (std::size_t i = 0; i < objects; ++i) {
            text += i ? "," : "";
            text += R"({"type":"line","x1":0,"y1":0,"x2":10,"y2":0})";
        }
        write(file, R"({"ents":[)" + text + "]}");
    }
    // The index that open takes refers to the list that offer has just built, so offer must come
    // first.
    static void recover_first(App& app) {
        recovery::offer(app);
        recovery::open(app, 0);
        finish_jobs(app);
    }
    // The path is set by hand, so the save has a target and asks for no file name.
    void save(App& app) const {
        app.drawing().path = root / "plan.quvcad";
        files::save(app);
        finish_jobs(app);
    }
    // The list is a dialog and is there even when it has no entries. The names are sorted, so the
    // tests don't depend on the order in which the drawings are offered. A test that opens an
    // entry must look up its index in the dialog itself.
    std::vector<std::string> offered(App& app) const {
        recovery::offer(app);
        std::vector<std::string> names;
        for (const RecoveryEntry& entry : app.dialogs.find<RecoveryList>()->drawings) {
            names.push_back(entry.file.filename().string());
        }
        std::ranges::sort(names);
        return names;
    }
};

using Names = std::vector<std::string>;
const std::string own_number = std::to_string(::getpid()) + ".quvcad";

TEST(RecoveryNames, ComeBackFromFileNames) {
    // A name loses each leading "recovered-" and then at most two numbers at its end. So
    // A-12-3-4120 keeps its own 12, and Plan-b-4120 loses only one part, because b is not a
    // number.
    const std::pair<std::string_view, std::string_view> cases[]{
        {"recovered-Plan-3-4120", "Plan"}, {"recovered-recovered-Plan-3-4120", "Plan"},
        {"A-12-3-4120", "A-12"},           {"recovered-Plan", "Plan"},
        {"Plan-b-4120", "Plan-b"},
    };
    for (const auto& [stem, name] : cases) EXPECT_EQ(autosave::recovered_name(stem), name);
    EXPECT_EQ(autosave::sanitize_file_stem("Plan 1/rev*2 Größe 図面"), "Plan 1_rev_2 Größe 図面");
    // Here the folder, the extension and the part after the last hyphen go, even if this part is
    // no number. A name without a hyphen stays whole.
    EXPECT_EQ(autosave::shown_name("/x/a-b-c.quvcad"), "a-b");
    EXPECT_EQ(autosave::shown_name("plain.quvcad"), "plain");
    using std::chrono::seconds;
    // Ages are rounded down at each unit: 3599 seconds are 59 full minutes, and 86399 seconds are
    // 23 full hours. A file from the future, as after a clock change, counts as new.
    const std::pair<int, std::string_view> ages[]{{-5, "0 min ago"},
                                                  {3599, "59 min ago"},
                                                  {3600, "1 h ago"},
                                                  {86399, "23 h ago"},
                                                  {86400, "1 days ago"}};
    for (const auto& [age, text] : ages) EXPECT_EQ(autosave::age(seconds(age)), text);
}

TEST_F(Recovery, OffersTheFilesOfEndedProgramsOnly) {
    // Linux gives out no process id as high as 999999999, so this program has surely ended.
    write(folder / "Ended-1-999999999.quvcad", "{}");
    // An id can be given out again after a crash. So a file with the id of this process also
    // counts as left behind if no open drawing here uses it.
    write(folder / ("Older-1-" + std::to_string(::getpid()) + ".quvcad"), "{}");
    write(folder / "Capitals-1-2.QUVCAD", "{}");
    fs::create_symlink("/etc/passwd", folder / "Link-1-2.quvcad");
    const Names ended{"Ended-1-999999999.quvcad",
                      "Older-1-" + std::to_string(::getpid()) + ".quvcad"};

    Typing t;
    auto other = std::make_unique<Typing>();
    for (Typing* program : {&t, other.get(), other.get()}) {  // `other` saves twice
        program->type({"L", "0,0", "10,0", ""});
        autosave_now(program->app);
    }
    EXPECT_EQ(offered(t.app), ended);
    // The path is copied, because the next line destroys the drawing that holds it.
    const fs::path lost = other->app.drawing().autosave->path;
    other.reset();
    // The two files from the beginning and the one that the other program has just left make
    // three.
    EXPECT_EQ(offered(t.app).size(), 3u);

    // A drawing that another running program has already recovered is not offered again.
    Typing recovers;
    recovery::offer(recovers.app);
    const auto& list = recovers.app.dialogs.find<RecoveryList>()->drawings;
    recovery::open(recovers.app,
                   std::ranges::find(list, lost, &RecoveryEntry::file) - list.begin());
    finish_jobs(recovers.app);
    EXPECT_EQ(offered(t.app), ended);
}

TEST_F(Recovery, WritesAsideWhileAFileDialogIsOpen) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    // The answer waits for this flag, so the file dialog stays open while the main thread checks
    // the autosave. The flag must be set before finish_jobs, which would otherwise wait for a
    // dialog that never closes.
    std::atomic<bool> answered = false;
    const platform::AutomaticAnswers answers([&](const platform::FileQuestion&) {
        while (!answered) std::this_thread::yield();
        return std::optional<fs::path>();
    });
    files::save(t.app);
    t.app.files->autosave_minutes = 1e-9;
    recovery::autosave_when_due(t.app);
    EXPECT_TRUE(t.app.jobs.running("Autosave"));
    answered = true;
    finish_jobs(t.app);
}

TEST_F(Recovery, WritesAsideWhenTheSystemEndsTheProgram) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    autosave_now(t.app);
    tabs::open_new(t.app);
    t.type({"L", "0,0", "10,0", "20,0"});  // LINE is still running
    tabs::open_new(t.app);
    t.type({"SPL", "0,0", "10,0", "20,9"});  // SPLINE has not added an object yet
    closing::end_at_once(t.app);
    EXPECT_TRUE(t.app.ended);
    // The first drawing has an autosave already and is unchanged since. The second counts the two
    // lines that the running LINE has drawn so far. The third has one object, because the
    // unfinished spline is completed from its points instead of being lost.
    EXPECT_EQ(objects_in(t.app.drawings[0]->autosave->path), 1u);
    EXPECT_EQ(objects_in(t.app.drawings[1]->autosave->path), 2u);
    EXPECT_EQ(objects_in(t.app.drawings[2]->autosave->path), 1u);
}

TEST_F(Recovery, OffersNothingThatWasSavedWhileTheProgramEnded) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    t.app.drawing().path = root / "plan.quvcad";
    files::save(t.app, CloseWindow());
    // There is no finish_jobs before this call, so the save may still be running. Ending must let
    // it complete and must leave no autosave beside the saved file.
    closing::end_at_once(t.app);
    EXPECT_EQ(objects_in(root / "plan.quvcad"), 1u);
    EXPECT_TRUE(fs::is_empty(folder));
}

TEST_F(Recovery, SaysWhenItsFolderAnswersWithErrors) {
    fs::remove_all(root);  // the autosave must create this folder again
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    autosave_now(t.app);
    EXPECT_EQ(t.last_line(), "Autosaved to " + folder.string());

    // The name of this folder is so long that the system refuses to look for it.
    t.app.drawing().autosave.reset();
    // Linux allows 4096 bytes for a path, and this one has more than 5000. The autosave above is
    // forgotten first, so that the program looks for the folder again instead of using the file it
    // already has.
    const Variable refused("TMPDIR", "/proc/self/" + std::string(5000, 'x'));
    autosave_now(t.app);
    EXPECT_TRUE(t.last_line().starts_with("Autosave failed: ")) << t.last_line();
}

TEST_F(Recovery, NeverWritesOverWhatAnEndedProgramLeft) {
    std::size_t drawings = 0;
    // Later files of one drawing get plus signs at the end of their names. The first round
    // occupies the plain name and the second a name with a plus sign, and the autosave must avoid
    // both.
    for (const std::string mark : {"", "+"}) {
        auto t = std::make_unique<Typing>();
        t->type({"L", "0,0", "10,0", ""});
        const fs::path taken = folder / message("{}-{}-{}{}.quvcad", t->doc().name,
                                                t->app.drawing().serial, ::getpid(), mark);
        write(taken, "older");
        autosave_now(t->app);
        EXPECT_EQ(content(taken), "older");
        EXPECT_EQ(objects_in(t->app.drawing().autosave->path), 1u);
        // The older file and the new autosave are offered as two different drawings.
        t = std::make_unique<Typing>();
        // Each round leaves two drawings, so two are expected after the first and four after the
        // second. The program that wrote the autosave has ended by now; otherwise its file would
        // not be offered.
        EXPECT_EQ(offered(t->app).size(), drawings += 2);
    }
}

TEST_F(Recovery, ADrawingThatCannotBeWrittenKeepsNoOtherBack) {
    Typing t;
    for (int drawing = 0; drawing < 3; ++drawing) {
        if (drawing > 0) tabs::open_new(t.app);
        t.type({"L", "0,0", "10,0", ""});
    }
    autosave_now(t.app);
    const fs::path blocked = t.app.drawing().autosave->path;  // the autosave writes this file first
    fs::remove(blocked);
    // A file can't replace a folder, so from now on each attempt to write this drawing fails.
    fs::create_directory(blocked);
    for (std::size_t objects = 2; objects < 4; ++objects) {
        // The order matters: drawing 2 is shown last, so it is the current one and its failure
        // comes before the other two are written. They must still receive their new line in both
        // rounds.
        for (std::size_t i : {0, 1, 2}) {
            tabs::show(t.app, i);
            t.type({"L", "0,0", "10,0", ""});
        }
        autosave_now(t.app);
        EXPECT_EQ(t.last_line(), "Autosave failed: " + blocked.string() + ": Is a directory");
        EXPECT_EQ(objects_in(t.app.drawings[0]->autosave->path), objects);
        EXPECT_EQ(objects_in(t.app.drawings[1]->autosave->path), objects);
    }
}

TEST_F(Recovery, OpensAnOlderFileWhenTheNewestIsDamaged) {
    leave(folder / "Plan-3-4120.quvcad", 1);
    leave(folder / "Plan-3-4120+.quvcad", 2);
    // The two plus signs make this the newest file of the drawing, so it is tried first. The one
    // below it has two lines.
    write(folder / "Plan-3-4120++.quvcad", "damaged");
    // Each program ends without saving. The next one recovers the drawing, and must find the newest
    // lines.
    for (std::size_t objects = 2; objects < 5; ++objects) {
        // The first program finds two lines and adds a third, the second finds three and the last
        // four. Only the first has to fall back on an older file, so only there the message says
        // so.
        Typing t;
        recover_first(t.app);
        EXPECT_EQ(t.doc().entities.live_count(), objects);
        EXPECT_EQ(t.last_line().ends_with("so this is an older one."), objects == 2);
        EXPECT_EQ(offered(t.app), Names());
        t.type({"L", "0,0", "10,0", ""});
        autosave_now(t.app);
    }
}

TEST_F(Recovery, DeletesNothingThatIsLaterThanWhatItOpened) {
    const auto an_hour_ago = fs::file_time_type::clock::now() - std::chrono::hours(1);
    leave(folder / "Plan-3-4120.quvcad", 1);
    leave(folder / "Plan-3-4120+.quvcad", 2);
    leave(folder / "Plan-3-4120++.quvcad", 3);  // the newest, written after the clock was set back
    // The file with two plus signs is an hour old and the one with a single plus sign is from now.
    // The name decides what is opened, so three lines appear. The save must spare the file with
    // the later time, which is then offered with its two lines.
    fs::last_write_time(folder / "Plan-3-4120.quvcad", an_hour_ago - std::chrono::hours(1));
    fs::last_write_time(folder / "Plan-3-4120++.quvcad", an_hour_ago);
    Typing t;
    recover_first(t.app);
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    save(t.app);
    EXPECT_EQ(offered(t.app).size(), 1u);
    recover_first(t.app);
    EXPECT_EQ(t.doc().entities.live_count(), 2u);
}

TEST_F(Recovery, SearchesBothFolders) {
    // The second folder has the user id at the end of its name. Both are searched, and the files
    // in both must go after a save.
    const fs::path second = folder.string() + "-" + std::to_string(::geteuid());
    fs::create_directory(second);
    leave(second / "Second-1-4120.quvcad", 1);
    leave(folder / "First-1-4120.quvcad", 1);
    Typing t;
    EXPECT_EQ(offered(t.app), (Names{"First-1-4120.quvcad", "Second-1-4120.quvcad"}));
    for (int drawing = 0; drawing < 2; ++drawing) {
        recover_first(t.app);
        save(t.app);
        tabs::open_new(t.app);
        // The next round saves under the same path. So the file must be gone, and the first
        // drawing must no longer claim it, or the save would be refused as open in another tab.
        fs::remove(root / "plan.quvcad");
        t.app.drawings.front()->path.reset();
    }
    EXPECT_TRUE(fs::is_empty(folder));
    EXPECT_TRUE(fs::is_empty(second));
}

TEST_F(Recovery, RemovesWhatAKilledProgramWasWriting) {
    // The number before the hyphen is the id of the writing process. This one has ended, so its
    // half file can go at once, while a file with a running id may still be needed.
    const fs::path left = folder / ".Plan-3-4120.quvcad.999999999-1.tmp";
    const fs::path running =
        folder / (".Plan-3-4120.quvcad." + std::to_string(::getpid()) + "-1.tmp");
    write(left, "half");
    write(running, "half");
    Typing t;
    EXPECT_EQ(offered(t.app), Names());
    EXPECT_FALSE(fs::exists(left));
    EXPECT_TRUE(fs::exists(running));
    platform::ManualClock clock;
    // After a day the id proves nothing any more, because another process may have received it. So
    // the second file goes too.
    clock.advance(std::chrono::hours(25));
    recovery::offer(t.app);
    EXPECT_FALSE(fs::exists(running));
}

TEST_F(Recovery, ADiscardedAutosaveDoesNotComeBack) {
    Typing t;
    for (int round = 0; round < 20; ++round) {
        t.type({"L", "0,0", "10,0", ""});
        t.app.files->autosave_minutes = 1e-9;
        recovery::autosave_when_due(t.app);
        // The pause grows from 0 to 1900 microseconds, so that the discard meets the autosave
        // before, during and after its writing. Whatever the moment, no file may remain.
        std::this_thread::sleep_for(std::chrono::microseconds(100 * round));
        recovery::discard_autosave(t.app.drawing());
        finish_jobs(t.app);
        ASSERT_TRUE(fs::is_empty(folder)) << round;
    }
}

TEST_F(Recovery, ARecoveredDrawingKeepsItsFileUntilItIsSaved) {
    {
        Typing crashed;
        crashed.type({"L", "0,0", "10,0", ""});
        autosave_now(crashed.app);
    }
    // This is the name that the recovered file would get. As it is taken, the program must find
    // another one and leave this file as it is.
    const std::string taken = "recovered-Drawing1-1-" + own_number;
    write(folder / taken, "another one");
    Typing t;
    ASSERT_EQ(offered(t.app).size(), 2u);
    const RecoveryEntry first = t.app.dialogs.find<RecoveryList>()->drawings.front();
    // The comparison yields the index: 1 if the first entry is the occupying file, and 0 if it is
    // the wanted drawing.
    recovery::open(t.app, first.file.filename().string().starts_with("r"));
    finish_jobs(t.app);
    const Drawing& drawing = t.app.drawing();
    EXPECT_EQ(drawing.name(), "Drawing1");
    // Without a path, the next plain save can't write into the autosave folder by mistake.
    EXPECT_FALSE(drawing.path);
    EXPECT_TRUE(drawing.has_unsaved_changes());
    ASSERT_TRUE(drawing.recovered_from);
    const fs::path kept = drawing.recovered_from->path;
    EXPECT_TRUE(fs::exists(kept));
    EXPECT_EQ(content(folder / taken), "another one");
    EXPECT_EQ(offered(t.app), Names{taken});
    // The name ends with the id of this process. So other running programs leave the file alone.
    EXPECT_TRUE(kept.filename().string().ends_with(own_number));

    t.app.drawing().path = root / "plan.quvcad";
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_FALSE(fs::exists(kept));
    EXPECT_EQ(objects_in(root / "plan.quvcad"), 1u);
}

TEST_F(Recovery, OffersADrawingOnceWithItsNewestFile) {
    // The size check comes first, because several files of one drawing must appear as a single
    // entry.
    const auto recover = [&](Typing& t) {
        ASSERT_EQ(offered(t.app).size(), 1u);
        recovery::open(t.app, 0);
        finish_jobs(t.app);
    };
    // The first program leaves one line. The second recovers it, adds another and is lost as well.
    // So the folder holds an older state with one line and a newer one with two.
    const auto lose_it_twice = [&] {
        auto first = std::make_unique<Typing>();
        first->type({"L", "0,0", "10,0", ""});
        autosave_now(first->app);
        first.reset();
        Typing second;
        recover(second);
        second.type({"L", "0,5", "10,5", ""});
        autosave_now(second.app);
    };
    lose_it_twice();
    Typing t;
    recover(t);
    EXPECT_EQ(t.doc().entities.live_count(), 2u);
    EXPECT_EQ(offered(t.app), Names());
    t.app.drawing().path = root / "plan.quvcad";
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_TRUE(fs::is_empty(folder));

    // If the user closes a recovered drawing without saving, it may have been damaged. So the
    // program then offers the older autosave.
    lose_it_twice();
    recover(t);
    tabs::close_current(t.app);
    recover(t);
    EXPECT_EQ(t.doc().entities.live_count(), 1u);

    lose_it_twice();
    ASSERT_EQ(offered(t.app).size(), 1u);
    recovery::remove(t.app, 0);
    // Removing asks first. The entry and its older files go only when the question is answered.
    t.app.dialogs.take<Notice>()->then(t.app);
    EXPECT_EQ(offered(t.app), Names());
}

TEST_F(Recovery, AFailedOpenLeavesNoMarkOnTheNextDrawing) {
    write(folder / "Broken-1-1.quvcad", "no drawing");
    write(root / "mine.quvcad", "{}");
    Typing t;
    recovery::offer(t.app);
    recovery::open(t.app, 0);
    finish_jobs(t.app);
    files::open(t.app, root / "mine.quvcad");
    finish_jobs(t.app);
    // If the failed open had left its mark, closing this tab would delete mine.quvcad as if it
    // were an autosave. The broken file itself stays on offer, renamed with the id of this
    // process.
    tabs::close(t.app, t.app.current);
    EXPECT_TRUE(fs::exists(root / "mine.quvcad"));
    EXPECT_EQ(offered(t.app), (Names{"recovered-Broken-1-" + own_number}));
}

TEST_F(Recovery, DeletesNothingOutsideItsFolder) {
    write(root / "mine.quvcad", "{}");
    fs::create_symlink(root / "mine.quvcad", folder / "link.quvcad");
    Typing t;
    // The mark is set by hand to a file outside the folder and then to a link inside it that leads
    // outside. Neither may cost the user the drawing.
    for (const fs::path& file : {root / "mine.quvcad", folder / "link.quvcad"}) {
        t.app.drawing().recovered_from = RecoveredFile{file};
        recovery::discard_autosave(t.app.drawing());
        EXPECT_TRUE(fs::exists(root / "mine.quvcad"));
    }
    // A user may have saved a drawing under the name of its own autosave. Discarding the autosave
    // must then not delete this file.
    write(folder / "Plan-1-1.quvcad", "{}");
    t.app.drawing().path = folder / "Plan-1-1.quvcad";
    t.app.drawing().recovered_from = RecoveredFile{folder / "Plan-1-1.quvcad"};
    recovery::discard_autosave(t.app.drawing());
    EXPECT_TRUE(fs::exists(folder / "Plan-1-1.quvcad"));
}

}  // namespace
}  // namespace quv
