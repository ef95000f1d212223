/*
 * Plots and publishes small drawings into a test directory. It checks the names of the files, the
 * message after a failure, and whether the plot dialog returns after a window has been picked or
 * the picking was interrupted. The tests call finish_jobs before they look for files or messages,
 * because the output may still be in progress until then.
 */
#include "app/plotting/plot.h"

#include "app/drawings/tabs.h"
#include "app/plotting/publish.h"
#include "app/sheets/sheets.h"
#include "files_fixture.h"

namespace quv {
namespace {

struct Plotting : FilesTest {
    const Variable plots{"QUVCAD_PLOT_DIR", root};
};

TEST_F(Plotting, NamesFilesAfterDrawingAndLayout) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    Drawing& drawing = t.app.drawing();
    plot::write(t.app, PlotSet{.fmt = PlotFormat::Svg});
    // A slash would separate directories in a path, so the file name has an underscore in its
    // place.
    drawing.model.doc.layouts[0].name = "Plan 1/2";
    sheets::activate_layout(t.app, drawing.model.doc.layouts[0].number);
    plot::write(t.app, PlotSet{.area = PlotArea::Layout});
    t.app.start("PUBLISH");
    finish_jobs(t.app);
    for (const char* name : {"Drawing1.svg", "Drawing1-Plan 1_2.pdf", "Drawing1-publish.pdf"}) {
        EXPECT_TRUE(fs::exists(root / name)) << name;
    }
    EXPECT_FALSE(t.app.dialogs.any_open());
}

TEST_F(Plotting, ReportsWhatCannotBeWritten) {
    // Replaces the fixture's directory by one that doesn't exist, so the file can't be created.
    const Variable missing("QUVCAD_PLOT_DIR", root / "missing");
    Typing t;
    plot::write(t.app, {});
    finish_jobs(t.app);
    EXPECT_EQ(t.last_line(), "Plotting failed: No such file or directory");
}

TEST_F(Plotting, BringsTheDialogBackUnlessSomethingElseBegins) {
    struct Case {
        std::string_view what;
        void (*happens)(Typing&);
        bool comes_back;
    };
    const auto pick = [](Typing& t) {
        t.app.start("ZOOM_I");  // the command goes on asking for a corner after zooming
        t.type({"10,50", "0,20"});
    };
    const Case cases[]{{"both corners", pick, true},
                       {"Escape", [](Typing& t) { t.app.cancel(); }, true},
                       {"another drawing", [](Typing& t) { tabs::open_new(t.app); }, false},
                       {"another command",
                        [](Typing& t) {
                            t.type({"ZOOM", "E"});
                        },
                        false}};
    for (const Case& next : cases) {
        Typing t;
        t.app.start("PLOT");
        plot::pick_window(t.app);
        EXPECT_FALSE(t.app.dialogs.find<PlotDialog>()) << "while the window is being picked";
        next.happens(t);
        const auto dialog = t.app.dialogs.find<PlotDialog>();
        ASSERT_EQ(dialog != nullptr, next.comes_back) << next.what;
        if (next.what != "both corners") continue;
        // The corners were typed as (10, 50) and (0, 20), but the window must have its smallest
        // coordinates first.
        EXPECT_EQ(dialog->settings.window, (BBox{{0, 20}, {10, 50}}));
        EXPECT_EQ(dialog->settings.area, PlotArea::Window);
        t.app.dialogs.close<PlotDialog>();
        // The empty input must repeat PLOT and not ZOOM_I, which ran while the window was being
        // picked.
        t.type({""});
        EXPECT_TRUE(t.app.dialogs.find<PlotDialog>()) << "Enter repeats PLOT";
    }
}

}  // namespace
}  // namespace quv
