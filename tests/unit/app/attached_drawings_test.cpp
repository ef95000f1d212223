#include <functional>

#include "app/drawings/tabs.h"
#include "app/files/attached_drawings.h"
#include "files_fixture.h"
#include "model/geometry/geom.h"
#include "platform/file_dialog.h"

namespace quv {
namespace {

/// Tests with three drawings: `whole` attaches a floor plan and links a table, and the floor plan
/// attaches a grid.
class AttachedDrawings : public FilesTest {
  protected:
    using Lines = std::initializer_list<std::string_view>;

    /// Types lines into a drawing and saves it. Creates the drawing if the file doesn't exist. If a
    /// line is the name of a file, this file answers the next file dialog.
    void edit(const fs::path& file, Lines lines, const App::Edit& change = {}) {
        Typing drawing;
        if (fs::exists(file)) files::open(drawing.app, file);
        finish_jobs(drawing.app);
        for (const std::string_view line : lines) {
            if (line.ends_with(".quvcad") || line.ends_with(".csv")) {
                chosen_ = root / line;
                continue;
            }
            drawing.type({line});
            finish_jobs(drawing.app);
        }
        if (change) drawing.app.edit_drawing("Change", change);
        chosen_ = file;
        drawing.type({"SAVEAS"});
        finish_jobs(drawing.app);
    }
    /// Opens a drawing. Returns all messages after the line "Opened 2 objects …".
    static std::string told_of(const fs::path& file) {
        Typing reader;
        files::open(reader.app, file);
        finish_jobs(reader.app);
        std::string told;
        bool is_open = false;
        for (const auto& line : reader.app.log) {
            if (is_open) told += line.text + "\n";
            is_open = is_open || line.text.starts_with("Opened");
        }
        return told;
    }
    /// Opens a drawing and reloads its first attached drawing. Returns the last message if it is
    /// about dimensions with old sizes, and otherwise an empty text.
    static std::string told_after_reload(const fs::path& file) {
        Typing reader;
        files::open(reader.app, file);
        finish_jobs(reader.app);
        reader.type({"XREF", "Reload"});
        reader.pick(0);
        finish_jobs(reader.app);
        const std::string last = reader.last_line();
        return last.find(" may show ") == last.npos ? "" : last;
    }

    const fs::path grid = root / "grid.quvcad", floor = root / "floor.quvcad",
                   whole = root / "whole.quvcad", list = root / "list.csv";

  private:
    fs::path chosen_;
    const platform::AutomaticAnswers answers_{[this](const auto&) { return chosen_; }};
};

TEST_F(AttachedDrawings, AreToldWhenTheyShowAnOlderState) {
    const struct {
        const char* what;
        std::function<void()> happens;
        std::string told;
    } cases[]{
        {"nothing", [] {}, ""},
        {"copied with another time",
         [&] {
             fs::last_write_time(floor, fs::file_time_type::clock::now() - std::chrono::hours(9));
         },
         ""},
        {"floor changed",
         [&] {
             edit(floor, {"L", "0,0", "9,9", ""});
         },
         "1 attached drawing has changed: floor. Use XREF Reload to update it.\n"},
        {"floor gone", [&] { fs::remove(floor); },
         "The file of 1 attached drawing is missing: floor. Use XREF ChangePath to locate it.\n"},
        {"floor changed and erased here",
         [&] {
             edit(floor, {"L", "0,0", "9,9", ""});
             edit(whole, {"E", "ALL"});
         },
         ""},
        {"attached within itself",
         [&] {
             edit(whole, {"whole.quvcad", "XATTACH", "500,0"});
         },
         ""},
        {"grid changed",
         [&] {
             edit(grid, {"L", "0,0", "9,9", ""});
         },
         "1 attached drawing contains an outdated reference: floor. Open it, use XREF Reload and "
         "save it. Then use XREF Reload here.\n"},
        {"grid gone", [&] { fs::remove(grid); }, ""},
        {"grid and floor changed",
         [&] {
             edit(grid, {"L", "0,0", "9,9", ""});
             edit(floor, {"L", "0,0", "9,9", ""});
         },
         "1 attached drawing has changed: floor. Use XREF Reload to update it.\n"},
        {"grid changed, and doesn't show here",
         [&] {
             edit(grid, {"L", "0,0", "9,9", ""});
             edit(whole, {}, [](EditContext& all) {
                 for (Layer& layer : all.layers_mut()) layer.frozen = layer.name == "floor|grid|0";
             });
         },
         ""},
        {"grid changed, and floor exploded here",
         [&] {
             edit(grid, {"L", "0,0", "9,9", ""});
             edit(whole, {"X", "ALL", "list.csv", "DATALINK", "New", "0,99"});
         },
         ""},
        {"list changed", [&] { write(list, "a,c"); },
         "The CSV file of 1 linked table has changed: list.csv. Use DATALINK Update to update the "
         "table.\n"},
        {"list changed, and erased here with its block",
         [&] {
             write(list, "a,c");
             edit(whole, {"B", "All", "0,0", "ALL", "E", "ALL"});
         },
         ""},
        {"list gone", [&] { fs::remove(list); },
         "The CSV file of 1 linked table is missing: list.csv. Use DATALINK Update to choose it "
         "again.\n"},
    };
    for (const auto& [what, happens, told] : cases) {
        for (const fs::path& file : {grid, floor, whole}) fs::remove(file);
        write(list, "a,b");
        edit(grid, {"REC", "0,0", "100,50"});
        edit(floor, {"grid.quvcad", "XATTACH", "0,0"});
        edit(whole, {"floor.quvcad", "XATTACH", "0,0", "list.csv", "DATALINK", "New", "0,99"});
        happens();
        EXPECT_EQ(told_of(whole), told) << what;
    }
}

/// Two drawings attach each other. Reloading and saving one of them always makes the other one
/// outdated. So the program must not report them as outdated, as the messages would never end.
TEST_F(AttachedDrawings, AreNotToldWhereTwoHoldEachOther) {
    const fs::path other = root / "other.quvcad";
    edit(floor, {"REC", "0,0", "100,50"});
    edit(other, {"REC", "0,0", "50,100", "floor.quvcad", "XATTACH", "0,0"});
    edit(floor, {"other.quvcad", "XATTACH", "0,0"});
    edit(whole, {"floor.quvcad", "XATTACH", "0,0", "other.quvcad", "XATTACH", "0,0"});
    EXPECT_EQ(told_of(whole), "");
    edit(root / "campus.quvcad", {"whole.quvcad", "XATTACH", "0,0"});
    EXPECT_EQ(told_of(root / "campus.quvcad"), "");
    // Once `floor` no longer attaches `other`, messages about `other` make sense again.
    edit(floor, {"E", "ALL", "REC", "0,0", "70,70"});
    fs::remove(whole);
    edit(whole, {"floor.quvcad", "XATTACH", "0,0", "other.quvcad", "XATTACH", "0,0"});
    EXPECT_EQ(told_of(whole),
              "1 attached drawing contains an outdated reference: other. Open it, use XREF Reload "
              "and save it. Then use XREF Reload here.\n");
}

/// Two open drawings in different folders have the same file name, as after copying the folder of a
/// project. The program must give a message for each of them, even if it checks both at the same
/// time.
TEST_F(AttachedDrawings, AreToldForTwoDrawingsAtOnce) {
    edit(grid, {"REC", "0,0", "100,50"});
    edit(floor, {"grid.quvcad", "XATTACH", "0,0"});
    Typing reader;
    for (const fs::path& sheet : {root / "1/sheet.quvcad", root / "2/sheet.quvcad"}) {
        fs::create_directory(sheet.parent_path());
        edit(sheet, {"floor.quvcad", "XATTACH", "0,0"});
        files::open(reader.app, sheet);
        finish_jobs(reader.app);
    }
    edit(grid, {"L", "0,0", "9,9", ""});
    for (const std::size_t sheet : {0, 1}) {
        tabs::show(reader.app, sheet);
        attached::tell_changed(reader.app);
    }
    finish_jobs(reader.app);
    const std::string_view start = "1 attached drawing contains an outdated reference: floor.";
    const auto tells = [&](const auto& line) { return line.text.starts_with(start); };
    EXPECT_EQ(std::ranges::count_if(reader.app.log, tells), 2);
}

/// Draws three rooms in an attached plan, and dimensions of the rooms in the drawing that attaches
/// it. The plan also has an old copy of the rooms on a frozen layer. This copy is invisible, so it
/// must not count.
TEST_F(AttachedDrawings, TellWhichDimensionsShowOldSizesAfterReload) {
    constexpr std::string_view still = "1 dimension may show an old size.";
    const std::initializer_list<std::string_view> rooms{"REC",   "0,0", "40,30", "REC",   "50,0",
                                                        "90,30", "REC", "100,0", "140,30"};
    const struct {
        const char* what;
        Lines then;
        bool is_new;  // the plan is drawn anew, so its objects have other ids
        std::string_view told;
        App::Edit change = {};
    } cases[]{
        {"nothing", {}, false, ""},
        {"a room wider", {"S", "80,-9", "95,40", "0,0", "5,0"}, false, still},
        {"a room wider, while a hidden copy keeps its size",
         {},
         false,
         still,
         [](EditContext& plan) {
             const Affine wider = Affine::scale({50, 0}, 1.1);
             plan.change_entities({1}, [&](Entity& room) { geom::transform_entity(room, wider); });
         }},
        {"a room moved", {"S", "45,-9", "95,40", "0,0", "5,0"}, false, ""},
        {"a room gone", {"REC", "0,0", "40,30", "REC", "100,0", "140,30"}, true, ""},
        {"all moved", {"M", "ALL", "0,0", "0,200"}, false, ""},
        {"drawn in another order",
         {"REC", "100,0", "140,30", "REC", "0,0", "40,30", "REC", "50,0", "90,30"},
         true,
         ""},
        {"a room moved, and one drawn before all others",
         {"REC", "300,0", "310,30", "REC", "0,0", "40,30", "REC", "55,0", "95,30", "REC", "100,0",
          "140,30"},
         true,
         ""},
        {"and one of them wider",
         {"REC", "100,0", "140,30", "REC", "0,0", "40,30", "REC", "50,0", "95,30"},
         true,
         still},
    };
    for (const auto& [what, then, is_new, told, change] : cases) {
        for (const fs::path& file : {floor, whole}) fs::remove(file);
        edit(floor, rooms, [](EditContext& plan) {
            plan.layers_mut().push_back({.name = "Before"});
            for (EntityIndex room = 0; room < 3; ++room) {
                Entity copy = *plan.document().entity(room);
                copy.layer = static_cast<std::uint32_t>(plan.document().layers.size() - 1);
                plan.add_entity(copy);
            }
        });
        edit(whole,
             {"floor.quvcad", "XATTACH", "0,0", "DLI", "0,0", "40,0", "20,-9", "DLI", "50,30",
              "90,30", "70,40", "DLI", "100,0", "140,0", "120,-9"},
             [](EditContext& all) {
                 for (Layer& layer : all.layers_mut()) layer.frozen = layer.name == "floor|Before";
             });
        if (is_new) fs::remove(floor);
        edit(floor, then, change);
        EXPECT_EQ(told_after_reload(whole), told) << what;
    }
}

/// The block editor gives new ids to all objects that it saves. The program must still recognise
/// these objects, and find the dimension that shows an old size.
TEST_F(AttachedDrawings, TellWhichDimensionsShowOldSizesOfTheirBlocks) {
    edit(floor, {"REC", "0,0", "80,200", "B", "Door", "0,0", "ALL"});
    edit(whole, {"floor.quvcad", "XATTACH", "0,0", "DLI", "0,0", "80,0", "40,-30"});
    edit(floor, {"BE", "Door", "S", "70,-9", "90,210", "0,0", "10,0", "BCLOSE", "Save"});
    EXPECT_EQ(told_after_reload(whole), "1 dimension may show an old size.");
}

}  // namespace
}  // namespace quv
