/*
 * Tests that saving never loses work, whether the disk fails, hangs or already holds somebody
 * else's version. Most tests begin with draw_save_and_draw, change something on the disk, save
 * again and count the objects in the files. A save starts as a job and works on the drawing as it
 * was at that moment; its outcome appears only after finish_jobs. Replaced files go to one of two
 * places: the program's own last version becomes the .bak file, while foreign content is kept
 * under a name with "-replaced" and a number. SharedFile adds helpers for files that several
 * people write.
 */
#include "app/dialogs/notice.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/tabs.h"
#include "app/files/files.h"
#include "app/files/recent_files.h"
#include "app/files/recovery.h"
#include "app/sheets/sheets.h"
#include "files_fixture.h"
#include "formats/outside.h"
#include "model/layouts/layout.h"
#include "model/layouts/title_block.h"

namespace quv {
namespace {

struct Saving : FilesTest {
    fs::path file = root / "plan.quvcad";

    /// Draws a line, saves the drawing, and draws a second line.
    void draw_save_and_draw(Typing& t) const {
        t.type({"L", "0,0", "10,0", ""});
        t.app.drawing().path = file;
        files::save(t.app);
        finish_jobs(t.app);
        ASSERT_FALSE(t.app.drawing().has_unsaved_changes());
        // From here on the file has one line and the drawing two. So the number of objects in a
        // file tells the old version (1) from the new one (2).
        t.type({"L", "0,5", "10,5", ""});
    }
};

TEST_F(Saving, LeavesAWholeFileWhateverFails) {
    constexpr int more_than_there_are = 15;
    int failures = 0;
    // Each round lets another file operation of the save fail: first the first one, then the
    // second and so on.
    for (int operation = 1; operation <= more_than_there_are; ++operation) {
        Typing t;
        // This must come before the failure is ordered, or its own save would use it up.
        draw_save_and_draw(t);
        platform::fail_file_operation(operation);
        files::save(t.app, CloseDrawing{});
        finish_jobs(t.app);
        // Zero orders no failure, so the checks and the second save below work normally.
        platform::fail_file_operation(0);
        const std::size_t written = objects_in(file);
        if (t.last_line().starts_with("Saving drawing failed: ")) {
            ++failures;
            // Either version will do, depending on whether the new file had already taken its
            // place. What must not appear is a part of one or no file.
            EXPECT_TRUE(written == 1 || written == 2) << operation;
            EXPECT_TRUE(t.app.drawing().has_unsaved_changes()) << operation;
            EXPECT_EQ(t.doc().entities.live_count(), 2u) << operation;  // the drawing is still open
            files::save(t.app);  // the program must not take the file for that of another user
            finish_jobs(t.app);
            EXPECT_TRUE(t.last_line().starts_with("Saving drawing: ")) << t.last_line();
        } else {
            EXPECT_EQ(written, 2u) << operation;
            // After a successful save the drawing closes, and an empty one takes its place.
            EXPECT_EQ(t.doc().entities.live_count(), 0u) << operation;
        }
        fs::remove(file);
    }
    // More than six failures show that the rounds really hit the save. Fewer than 15 show that at
    // least one round got through; if all failed, the save might have operations that the loop
    // doesn't reach.
    EXPECT_GT(failures, 6);
    EXPECT_LT(failures, more_than_there_are);
}

/// Returns the name of the drawing as it appears in the title blocks of all layouts.
std::vector<std::string> projects(const Document& drawing) {
    std::vector<std::string> shown;
    for (const Layout& layout : drawing.layouts) {
        layout.entities.for_each([&](EntityIndex, const Entity& entity) {
            // The entity is used as a text without a check, so only texts may carry this field.
            // The names come in the order of the layouts.
            if (entity.props.text("field") == "name") shown.push_back(entity.as<Text>()->s.str());
        });
    }
    return shown;
}

TEST_F(Saving, TitleBlocksFollowANewNameAndNoOther) {
    Typing t;
    Drawing& drawing = t.app.drawing();
    const Document& model = drawing.model.doc;
    t.app.edit_drawing("Layouts", [&](EditContext& edit) {
        edit.add_layout(layout::new_layout("Plan", model, {}));
        edit.add_layout(layout::new_layout("Other", model, {}));
    });
    // A new drawing already has two layouts, so Plan is layouts[2] and Other is layouts[3].
    sheets::activate_layout(t.app, model.layouts[3].number);
    // This changes the name by hand in the title block of Other only. A name that the user has
    // written must survive each save.
    t.type({"FIND", "Drawing1", "House Miller"});
    sheets::activate_layout(t.app, model.layouts[2].number);
    t.type({"L", "0,0", "10,0", ""});
    // The new name in the title block must not become a step that the user could undo, so this
    // number has to stay the same.
    const std::size_t steps = drawing.steps.undo.size();
    // The second round shows that the title block also follows from one saved name to the next,
    // not only from Drawing1.
    for (const char* name : {"plan", "house"}) {
        drawing.path = root / (std::string(name) + ".quvcad");
        files::save(t.app);
        finish_jobs(t.app);
        const std::vector<std::string> shown{name, "House Miller"};
        EXPECT_EQ(projects(model), shown);
        EXPECT_EQ(projects(outside::load_file(*drawing.path)->document), shown);
        EXPECT_FALSE(drawing.has_unsaved_changes());
        EXPECT_EQ(drawing.steps.undo.size(), steps);
        // The open layout has a copy of these objects, which must show the same texts.
        EXPECT_TRUE(t.doc().entities.same(model.layouts[2].entities));
    }
    // The title block was made when the drawing was still called Drawing1. When its step is
    // redone, it must show the present name, house.
    t.type({"UNDO", "UNDO", "UNDO", "REDO", "REDO"});  // restores layouts from before the saves
    EXPECT_EQ(projects(model), (std::vector<std::string>{"house", "House Miller"}));
}

TEST_F(Saving, UnderANewNameCountsAsRecent) {
    Typing t;
    draw_save_and_draw(t);
    const fs::path copy = root / "copy.quvcad";
    const platform::AutomaticAnswers answers([&](const auto&) { return copy; });
    files::save_as(t.app);
    finish_jobs(t.app);
    files::save(t.app);
    finish_jobs(t.app);
    // Only the copy is listed, and only once, although it was saved twice. The plain save to
    // plan.quvcad before it does not count as recent.
    EXPECT_EQ(recent_files::load(), std::vector{copy.string()});
}

TEST_F(Saving, TakesTheLongestNames) {
    // Linux file systems usually allow 255 bytes for a name. A name of 251 leaves just enough room
    // for ".bak"; with 255 the backup needs a shortened name.
    for (const std::size_t length : {251, 255}) {
        Typing t;
        // The extension takes seven bytes, so 244 or 248 remain for the stem.
        std::string name(length - 7, 'n');
        // This character takes three bytes in UTF-8, so the name has the right length in bytes and
        // ends with something that a careless cut would split.
        name.replace(name.size() - 3, 3, "図");
        const fs::path folder = root / std::to_string(length);
        fs::create_directory(folder);
        file = folder / (name + ".quvcad");
        draw_save_and_draw(t);
        files::save(t.app);
        finish_jobs(t.app);
        EXPECT_TRUE(t.last_line().starts_with("Saving drawing: ")) << t.last_line();
        // The drawing and its backup are the two entries. A temporary file left behind would be a
        // third.
        EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2) << "with a backup";
    }
}

TEST_F(Saving, KeepsTheOldFileElsewhereWhenAFolderHasItsName) {
    Typing t;
    draw_save_and_draw(t);
    fs::create_directory(root / "plan.quvcad.bak");
    fs::create_directory(root / "plan.quvcad.bak2");
    const std::string before = content(file);
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(objects_in(file), 2u);
    EXPECT_EQ(content(root / "plan.quvcad.bak3"), before);
}

TEST_F(Saving, TwiceInARowKeepsTheVersionBefore) {
    Typing t;
    draw_save_and_draw(t);
    const std::string before = content(file);
    // The second save has nothing new to write. If it made a backup all the same, the .bak file
    // would become a copy of the current file and the version before would be lost.
    for (int i = 0; i < 2; ++i) {
        files::save(t.app);
        finish_jobs(t.app);
        EXPECT_EQ(objects_in(file), 2u);
        EXPECT_EQ(content(file.string() + ".bak"), before);
    }
}

/// A user receives a drawing and exports it. The program suggests the name of the received file.
/// The export contains less than this file, so the old file must be kept beside it.
TEST_F(Saving, KeepsTheDrawingThatExportsReplace) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    fs::path target;
    // The answer reads the target when the question comes, so each export below can set its own.
    const platform::AutomaticAnswers answers([&](const auto&) { return target; });
    const std::vector<std::string> exports[]{{"EXPORTDXF"},
                                             {"WBLOCK", "Objects", "0,0", "ALL", ""}};
    for (const std::vector<std::string>& typed : exports) {
        target = root / (typed.front() + ".dxf");
        write(target, "received");
        const fs::path kept = root / (typed.front() + "-replaced1.dxf");
        std::string before;
        // The first export replaces the received file, which must be kept and announced. The next
        // two replace only the program's own export, so they make an ordinary backup and say
        // nothing about it.
        for (int i = 0; i < 3; ++i) {
            before = content(target);
            // Another line makes each export differ from the last one, so the backup can be told
            // from the current file.
            t.type({"L", "0,0", "10,0", ""});
            for (const std::string& line : typed) t.type({line});
            // If the program asks something before it exports, the test agrees.
            if (const auto notice = t.app.dialogs.take<Notice>()) notice->then(t.app);
            finish_jobs(t.app);
            EXPECT_EQ(t.last_line() == "The previous file is kept as " + kept.string() + ".",
                      i == 0);
        }
        EXPECT_EQ(content(kept), "received");
        const fs::path backup = target.string() + ".bak";
        // The variable holds what stood there before the third export, which is the result of the
        // second.
        EXPECT_EQ(content(backup), before) << "our own last export";
        EXPECT_TRUE(outside::load_file(backup));
    }
}

TEST_F(Saving, ProposesTheFolderOfAnImportedFile) {
    // This is a minimal DXF file with an empty ENTITIES section.
    write(root / "plan.dxf", "0\nSECTION\n2\nENTITIES\n0\nENDSEC\n0\nEOF\n");
    Typing t;
    files::open(t.app, root / "plan.dxf");
    finish_jobs(t.app);
    fs::path proposed;
    const platform::AutomaticAnswers answers([&](const platform::FileQuestion& question) {
        proposed = question.folder / question.name;
        // No answer means that the dialog is cancelled. The test needs only the proposal: the
        // folder and name of the import with the program's own extension.
        return std::nullopt;
    });
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(proposed, root / "plan.quvcad");
}

/// If the user opens a backup, it is saved as a new file. Otherwise, the next save of the original
/// drawing would replace the backup.
TEST_F(Saving, GivesAnOpenedBackupAFileOfItsOwn) {
    Typing t;
    draw_save_and_draw(t);
    files::save(t.app);
    finish_jobs(t.app);
    const fs::path backup = file.string() + ".bak";
    const std::string before = content(backup);
    std::string proposed;
    const platform::AutomaticAnswers answers([&](const platform::FileQuestion& question) {
        proposed = question.name;
        return question.folder / question.name;
    });
    // In the first round plan.quvcad is still open in another tab, so the program proposes a
    // different name. In the second round no tab has it any more, and the original name is free to
    // propose.
    for (const char* name : {"plan-backup.quvcad", "plan.quvcad"}) {
        files::open(t.app, backup);
        finish_jobs(t.app);
        EXPECT_EQ(t.app.drawing().title(), "plan.quvcad.bak");
        EXPECT_EQ(t.app.drawing().name(), "plan");
        t.type({"L", "0,9", "10,9", ""});
        files::save(t.app);
        finish_jobs(t.app);
        EXPECT_EQ(proposed, name);
        // The backup has one line, and the line drawn here is the second.
        EXPECT_EQ(objects_in(root / name), 2u);
        EXPECT_EQ(t.app.drawing().title(), fs::path(name).stem());
        EXPECT_EQ(content(backup), before);
        // All tabs give up their paths, so that the next round finds neither plan.quvcad nor the
        // backup's new file in use.
        for (const auto& open : t.app.drawings) open->path = root / "elsewhere.quvcad";
    }
    EXPECT_EQ(objects_in(root / "plan-replaced1.quvcad"), 2u) << "newer than the backup";
}

TEST_F(Saving, CanBeGivenUpWhenTheDiskFallsSilent) {
    platform::ManualClock clock;
    {
        Typing t;
        draw_save_and_draw(t);
        std::atomic<bool> is_silent = false, answers = false;
        // The first file operation of the next save stops here, in the thread of that save, until
        // the test lets it go on.
        platform::hold_file_operation(1, [&] {
            is_silent = true;
            while (!answers) std::this_thread::yield();
        });
        files::save(t.app, CloseDrawing{});
        while (!is_silent) std::this_thread::yield();
        // A save that has only just begun is given time, so no autosave starts beside it. After
        // ten seconds on the test's clock the save counts as stuck, and the autosave goes ahead.
        recovery::autosave_when_due(t.app);
        EXPECT_FALSE(t.app.jobs.running("Autosave"));
        clock.advance(platform::Seconds(10));
        recovery::autosave_when_due(t.app);
        // Only the autosave is awaited. Waiting for every job would also wait for the save that
        // can't end yet.
        t.app.jobs.finish(t.app, "Autosave");
        const auto aside = t.app.drawing().autosave;
        EXPECT_TRUE(aside && objects_in(aside->path) == 2);

        t.app.jobs.cancel(t.app);
        EXPECT_FALSE(t.app.jobs.running());
        EXPECT_TRUE(t.app.drawing().has_unsaved_changes());
        // The cancelled save may still replace the file when the disk answers again. So the program
        // refuses to save a newer version there now.
        files::save(t.app);
        EXPECT_FALSE(t.app.jobs.running());
        EXPECT_EQ(t.last_line(),
                  "Your changes are not saved. Use SAVEAS to save them in another folder.");
        const platform::AutomaticAnswers elsewhere(
            [&](const auto&) { return root / "elsewhere.quvcad"; });
        files::save_as(t.app);
        // The cancelled save no longer counts as a job, so this returns although its thread is
        // still waiting.
        finish_jobs(t.app);
        EXPECT_FALSE(t.app.drawing().has_unsaved_changes());
        answers = true;
        t.app.drawing().path = file;
        // The cancelled save needs a moment to end after the disk answers. Until then the program
        // refuses this path, so the test repeats the save until it is accepted.
        do {
            files::save(t.app);
            finish_jobs(t.app);
        } while (t.last_line() ==
                 "Your changes are not saved. Use SAVEAS to save them in another folder.");
    }
    EXPECT_EQ(objects_in(root / "elsewhere.quvcad"), 2u);
    EXPECT_EQ(objects_in(file), 2u);
    // One object means that this is the file from before the cancelled save. If that save had
    // still replaced it, there would be two.
    EXPECT_EQ(objects_in(root / "plan-replaced1.quvcad"), 1u) << "what was given up stood nowhere";
    EXPECT_FALSE(fs::exists(file.string() + ".bak"));
}

/// The disk stops answering after the new file has already taken its place. The save counts as done
/// then.
TEST_F(Saving, IsDoneWhenTheDiskOnlyTidiesUp) {
    Typing t;
    draw_save_and_draw(t);
    std::atomic<bool> is_done = false, answers = false;
    files::write(t.app, {.label = "Test",
                         .target = file,
                         .write = [&](platform::Cancellation& cancellation) -> Outcome {
                             // From this call on the work counts as complete. A cancel can no
                             // longer undo it, although the function has not returned.
                             cancellation.complete();
                             is_done = true;
                             while (!answers) std::this_thread::yield();
                             return Done{};
                         },
                         .then = [](App& app) { app.say("and what follows"); }});
    while (!is_done) std::this_thread::yield();
    // The cancel itself must report the success and run what follows, without waiting for the
    // thread.
    t.app.jobs.cancel(t.app);
    EXPECT_EQ(t.last_line(), "and what follows");
    answers = true;
    // Now the thread ends and hands over its late result. The log must stay the same: the report
    // is last but one and what follows is last, so neither came twice.
    t.app.jobs.finish_all();
    t.app.jobs.take_results(t.app);
    EXPECT_EQ(t.last_line(), "and what follows");
    EXPECT_TRUE(t.app.log[t.app.log.size() - 2].text.starts_with("Test: ")) << "once";
}

TEST_F(Saving, DoesNotForgetWhatWasChangedMeanwhile) {
    Typing t;
    draw_save_and_draw(t);
    files::save(t.app, CloseDrawing{});
    // This edit comes after the save has started and before its result is taken. The file
    // therefore gets two objects while the drawing has three, and it must stay open, because
    // closing would lose the third.
    t.app.edit("Late", [](EditContext& edit) { edit.add_new_entity(Point{{1, 1}}); });
    finish_jobs(t.app);
    EXPECT_TRUE(t.app.drawing().has_unsaved_changes());
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    EXPECT_EQ(objects_in(file), 2u);
}

struct SharedFile : Saving {
    // This is the first name the program uses when it sets a foreign version aside; further ones
    // count up from it.
    fs::path kept = root / "plan-replaced1.quvcad";

    static void somebody_writes(const fs::path& to, std::string_view text) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));  // gives the file a later time
        write(to, text);
    }
    static void save(Typing& t, std::optional<TabAction> then = {}) {
        files::save(t.app, std::move(then));
        finish_jobs(t.app);
    }
    // The dialog is answered with the target at once, and this answer is valid only inside this
    // function.
    static void save_as(Typing& t, const fs::path& target) {
        const platform::AutomaticAnswers answers([&](const auto&) { return target; });
        files::save_as(t.app);
        finish_jobs(t.app);
    }
};

TEST_F(SharedFile, IsMadeAnewWithAWord) {
    Typing t;
    draw_save_and_draw(t);
    fs::remove(file);
    // There is nothing to set aside or to back up, so the save goes through and only mentions that
    // the file was missing.
    save(t);
    EXPECT_EQ(objects_in(file), 2u);
    EXPECT_EQ(t.last_line(), file.string() + " no longer existed and was created again.");
}

TEST_F(SharedFile, KeepsWhatOthersSavedThroughEveryLaterSave) {
    Typing t;
    draw_save_and_draw(t);
    somebody_writes(file, "Anna's work");
    save(t);
    EXPECT_EQ(t.last_line(), "The previous file is kept as " + kept.string() + ".");
    somebody_writes(file, "Ben's work");
    save(t);
    // The drawing has two lines, so the saves write 3, 4 and 5. These replace the program's own
    // versions, which go to the .bak file, so the two foreign versions stay and no third one is
    // added.
    for (std::size_t objects = 3; objects < 6; ++objects) {
        const std::string before = content(file);
        t.type({"L", "0,9", "10,9", ""});
        save(t);
        EXPECT_EQ(objects_in(file), objects);
        EXPECT_EQ(content(root / "plan.quvcad.bak"), before);
    }
    EXPECT_EQ(content(kept), "Anna's work");
    EXPECT_EQ(content(root / "plan-replaced2.quvcad"), "Ben's work");
    EXPECT_FALSE(fs::exists(root / "plan-replaced3.quvcad"));
}

TEST_F(SharedFile, KeepsWhatIsNewerThanADrawingSavedOverIt) {
    write(file, "older");
    // The file is an hour older than the drawing, so the user who picks it replaces something
    // known to be old. No copy is kept.
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(1));
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    save_as(t, file);
    EXPECT_EQ(objects_in(file), 1u);
    EXPECT_FALSE(fs::exists(kept));

    somebody_writes(root / "other.quvcad", "newer");
    save_as(t, root / "other.quvcad");
    EXPECT_EQ(content(root / "other-replaced1.quvcad"), "newer");

    // While a recovered drawing was lost, another user may have saved the file. The program can't
    // know this, so it keeps a copy of the file, even if the file is older.
    write(file, "older");
    // The file is as old as in the first case, where no copy was made. Only the mark of a
    // recovered drawing makes the difference.
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(1));
    t.app.drawing().recovered_from = RecoveredFile{root / "lost.quvcad"};
    save_as(t, file);
    EXPECT_EQ(content(kept), "older");
}

TEST_F(SharedFile, TellsBeforeTheWindowCloses) {
    Typing t;
    draw_save_and_draw(t);
    somebody_writes(file, "Anna's work");
    save(t, CloseWindow{});
    // The save has succeeded, but the window waits until the user has read where the other version
    // went. Answering the notice then closes it.
    EXPECT_FALSE(t.app.ended);
    const auto notice = t.app.dialogs.take<Notice>();
    ASSERT_TRUE(notice);
    EXPECT_NE(notice->text.find(kept.string()), notice->text.npos);
    notice->then(t.app);
    EXPECT_TRUE(t.app.ended);
}

TEST_F(SharedFile, IsReadAnewUnlessThatLosesWork) {
    Typing t, colleague;
    draw_save_and_draw(t);
    save(t);
    files::open(colleague.app, file);
    finish_jobs(colleague.app);
    const auto colleague_draws = [&] {
        // The pause gives the file a later time, by which the first program can notice the change.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        colleague.type({"L", "0,9", "10,9", ""});
        save(colleague);
    };
    const auto open_again = [&] {
        files::open(t.app, file);
        finish_jobs(t.app);
    };
    open_again();
    EXPECT_EQ(t.last_line(), "plan.quvcad is already open.");

    colleague_draws();
    // The view is moved so that the test can see that reading the file again keeps it.
    t.app.space().view.center = {7, 7};
    open_again();
    // The first program has no unsaved changes, so the new version with three lines replaces the
    // old one in the same tab.
    EXPECT_EQ(t.app.drawings.size(), 1u);
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    EXPECT_EQ(t.app.space().view.center, (P{7, 7}));

    colleague_draws();
    t.type({"POINT", "2,2", ""});
    open_again();
    EXPECT_NE(t.last_line().find("its file has changed"), std::string::npos) << t.last_line();
    // These four are the three lines read before and the user's own point. The file's four are all
    // lines, so nothing was read over the unsaved point.
    EXPECT_EQ(t.doc().entities.live_count(), 4u);
    EXPECT_EQ(objects_in(file), 4u);
}

TEST_F(Saving, NeverHasTwoDrawingsWithOneFile) {
    Typing t;
    draw_save_and_draw(t);
    tabs::open_new(t.app);
    t.type({"L", "0,0", "10,0", ""});
    t.app.drawing().path = root / "other.quvcad";
    // The link gives the same file a second name. Comparing the two paths as text would not reveal
    // that the first tab already has it.
    fs::create_symlink(file, root / "other.quvcad");
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_TRUE(t.last_line().ends_with("is open in another tab.")) << t.last_line();
    EXPECT_TRUE(t.app.drawing().has_unsaved_changes());

    files::open(t.app, root / "plan.quvcad");
    finish_jobs(t.app);
    EXPECT_EQ(t.app.drawings.size(), 2u);
    // Opening the file leads to the tab that has it instead of reading it a second time.
    EXPECT_EQ(t.app.current, 0u);
    EXPECT_EQ(t.doc().entities.live_count(), 2u);  // including the line that is not saved yet
}

TEST_F(Saving, RefusesNamesThatWouldBeReadAsSomethingElse) {
    Typing t;
    draw_save_and_draw(t);
    t.app.drawing().path = root / "plan.dxf";
    files::save(t.app);
    // The refusal comes before any job starts, so there is nothing to wait for.
    EXPECT_FALSE(t.app.jobs.running());
    EXPECT_TRUE(t.app.drawing().has_unsaved_changes());
}

TEST_F(Saving, TakesSheetAndBlockEditorAlong) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    Drawing& drawing = t.app.drawing();
    sheets::activate_layout(t.app, drawing.model.doc.layouts[1].number);
    t.app.edit("Door", [](EditContext& edit) { edit.put_block("Door", Block{}); });
    // One object goes into each place: a line into the model, this point onto the sheet, and the
    // next point into the block. The save then happens while the block editor is still open.
    t.type({"POINT", "2,2", ""});
    block_editor::open(t.app, "Door");
    t.type({"POINT", "1,1", ""});

    drawing.path = file;
    files::save(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(drawing.name(), "plan");
    Typing reader;
    files::open(reader.app, file);
    finish_jobs(reader.app);
    // The file opens on the sheet that was active below the block editor, and that sheet has its
    // one point.
    EXPECT_EQ(reader.app.drawing().shown_layout(), 1u);
    EXPECT_EQ(reader.doc().entities.live_count(), 1u);
    // An empty number leads back to the model, which has only the line.
    sheets::activate_layout(reader.app, {});
    EXPECT_EQ(reader.doc().entities.live_count(), 1u);
    EXPECT_EQ(reader.doc().blocks.find("Door")->entities.size(), 1u);
}

}  // namespace
}  // namespace quv
