#include "model/layouts/title_block.h"

#include <functional>
#include <regex>

#include "app/dialogs/drawing_units.h"
#include "app/files/recovery.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/fonts/fonts.h"
#include "files_fixture.h"
#include "model/layouts/layout.h"

namespace quv {
namespace {

struct TitleBlocks : FilesTest {
    Typing t;

    /// Adds layouts, each with a title block and a viewport at 1:50.
    void lay_out(std::initializer_list<std::string_view> names) {
        t.type({"L", "0,0", "4000,2000", ""});
        for (const std::string_view name : names) {
            t.type({"LAYOUT", "New", name, "VPSCALE", "100,100", "1:50"});
        }
    }
    void show(std::string_view sheet) { t.type({"LAYOUT", "Set", sheet}); }
    void write(std::string_view old, std::string_view text) { t.type({"FIND", old, text}); }
    void save_as(const fs::path& file) {
        t.app.drawing().path = file;
        files::save(t.app);
        finish_jobs(t.app);
    }

    /// Returns the texts in the cells of a title block, such as "House Plan 1:50". All other texts
    /// of the layout follow in parentheses.
    static std::string texts_on(const Document& drawing, std::string_view sheet) {
        std::string texts;
        layout::find_layout(drawing.layouts, sheet)
            ->entities.for_each([&](EntityIndex, const Entity& entity) {
                const Text* text = entity.as<Text>();
                const auto field = entity.props.text("field");
                const bool is_part = entity.props.is_true("tb");
                if (!text || field == "date" || (is_part && !field)) return;
                if (!texts.empty()) texts += ' ';
                texts += is_part ? text->s.str() : "(" + text->s.str() + ")";
            });
        return texts;
    }
    std::string texts_on(std::string_view sheet) {
        return texts_on(t.app.drawing().model.doc, sheet);
    }
    void set_paper(std::string_view paper) {
        const LayoutNumber shown = t.app.drawing().current_layout()->number;
        page_setup::apply(t.app, {shown, std::string(paper), true});
    }
    /// Returns a saved drawing as an earlier version of the program would have written it. In such
    /// files, the cells don't note which text they have shown last.
    static std::string without_notes(const std::string& saved) {
        const std::regex notes(R"("(told":"[^"]*"|givenHeight":[0-9.]*),)");
        return std::regex_replace(saved, notes, "");
    }
    void open_in(Typing& program, std::string_view name, const std::string& saved) const {
        const fs::path file = root / name;
        FilesTest::write(file, saved);
        files::open(program.app, file);
        finish_jobs(program.app);
    }
    Picks cell(std::string_view field) {
        return t.doc().indices_matching(
            [&](const Entity& entity) { return entity.props.text("field") == field; });
    }
};

/// Makes several changes and checks what the title block shows after each. Then checks that UNDO
/// restores each of these texts.
TEST_F(TitleBlocks, TellWhatHoldsAndKeepWhatWasTyped) {
    lay_out({"Plan"});
    const auto type = [&](std::vector<std::string_view> lines) {
        return [&, lines] {
            for (const std::string_view line : lines) t.type({line});
        };
    };
    const auto count_in = [&](std::string_view unit) {
        return [&, unit] { drawing_units::apply(t.app, {.format = {.unit = std::string(unit)}}); };
    };
    const struct {
        std::function<void()> act;
        std::string_view told;
    } cases[]{
        {type({"LAYOUT", "Rename", "Plan=Ground"}), "Drawing1 Ground 1:50"},
        {type({"FIND", "Drawing1", "House"}), "House Ground 1:50"},
        {type({"FIND", "1:50", "1:50 and 1:10"}), "House Ground 1:50 and 1:10"},
        {type({"LAYOUT", "Rename", "Ground=Plan"}), "House Plan 1:50 and 1:10"},
        {type({"MVIEW", "20,50", "60,90"}), "House Plan 1:50 and 1:10"},
        {type({"VPSCALE", "100,100", "Lock"}), "House Plan 1:50 and 1:10"},
        {type({"VPSCALE", "100,100", "Unlock"}), "House Plan 1:50 and 1:10"},
        {type({"VPSCALE", "100,100", "1:50"}), "House Plan 1:50"},
        {type({"FIND", "1:50", "as shown"}), "House Plan as shown"},
        {count_in("cm"), "House Plan as shown"},
        {type({"VPSCALE", "100,100", "1:20"}), "House Plan 1:20"},
        {type({"FIND", "1:20", "1/4\" = 1'-0\""}), "House Plan 1/4\" = 1'-0\""},
        {count_in("mm"), "House Plan 1:2"},
        {type({"FIND", "Plan", "Site"}), "House Site 1:2"},
        {type({"LAYOUT", "Rename", "Plan=Section"}), "House Site 1:2"},
        {type({"LAYOUT", "Rename", "Section=Site"}), "House Site 1:2"},
        {type({"LAYOUT", "Rename", "Site=Garden"}), "House Garden 1:2"},
    };
    std::vector<std::string> before;
    const auto told = [&] { return texts_on(t.app.drawing().current_layout()->name); };
    for (const auto& [act, expected] : cases) {
        before.push_back(told());
        act();
        EXPECT_EQ(told(), expected);
    }
    for (; !before.empty(); before.pop_back()) {
        t.type({"UNDO"});
        EXPECT_EQ(told(), before.back());
    }
}

/// If a text is too wide for its cell, its text height is reduced. Otherwise, the text would be
/// printed over the next cell.
TEST_F(TitleBlocks, GiveWhateverIsWrittenThereItsRoom) {
    lay_out({"Plan"});
    constexpr std::string_view house = "House on the lake, conversion and extension";
    const auto name = [&] { return *t.shape<Text>(cell("name").front()); };
    const auto room = [&] { return t.shape<Line>(2)->a.x - name().p.x; };
    const auto width = [&] {
        return fonts::line_width(fonts::default_family, name().s.view(), name().h);
    };
    write("Drawing1", house);
    EXPECT_LT(name().h, 5);
    EXPECT_LT(width(), room());
    EXPECT_GT(width(), 0.9 * room());
    set_paper("A3");
    EXPECT_EQ(name().h, 5);
    set_paper("A4");
    EXPECT_LT(width(), room());
    const auto change = [&](const std::function<void(Text&)>& how) {
        t.app.edit("Change", [&](EditContext& edit) {
            edit.change_entities(cell("name"),
                                 [&](Entity& entity) { how(std::get<Text>(entity.geom)); });
        });
    };
    change([](Text& text) { text.s = "House\non the lake\nof Constance"; });
    constexpr double border = 10;
    EXPECT_GT(name().p.y - 2 * Text::line_pitch * name().h, border);
    change([](Text& text) { text.s = "House"; });
    EXPECT_EQ(name().h, 5);
    change([](Text& text) { text.h = 8; });
    write("House", house);
    set_paper("A3");
    EXPECT_EQ(name().h, 8) << "as somebody has chosen it";
}

TEST_F(TitleBlocks, NameTheFileThatIsOpened) {
    lay_out({"Plan", "Section"});
    save_as(root / "House Miller.quvcad");
    write("House Miller", "Typed");
    save_as(root / "House Miller.quvcad");
    const std::string saved = content(root / "House Miller.quvcad");
    for (const std::string& file : {saved, without_notes(saved)}) {
        Typing next;
        open_in(next, "House Smith.quvcad", file);
        const Document& copy = next.app.drawing().model.doc;
        EXPECT_EQ(texts_on(copy, "Plan"), "House Smith Plan 1:50");
        EXPECT_EQ(texts_on(copy, "Section"), "Typed Section 1:50");
        EXPECT_FALSE(next.app.drawing().has_unsaved_changes());
    }
}

/// The name of the drawing has characters that a file name can't have. So the file name of the
/// autosave differs from it.
TEST_F(TitleBlocks, KeepTheirNameInRecoveredDrawings) {
    lay_out({"Plan"});
    save_as(root / "House (no. 7).quvcad");
    t.type({"L", "0,0", "10,0", ""});
    recovery::autosave_at_once(t.app);
    recovery::release_autosaves(t.app);
    Typing next;
    recovery::offer(next.app);
    recovery::open(next.app, 0);
    finish_jobs(next.app);
    EXPECT_EQ(next.app.drawing().name(), "House (no. 7)");
    EXPECT_EQ(texts_on(next.app.drawing().model.doc, "Plan"), "House (no. 7) Plan 1:50");
}

TEST_F(TitleBlocks, TellWhereTheyArePasted) {
    lay_out({"Plan"});
    t.type({"COPYCLIP", "ALL"});
    show("Layout1");
    t.type({"VPSCALE", "100,100", "1:100", "PASTEORIG"});
    EXPECT_EQ(texts_on("Layout1"), "Drawing1 Layout1 1:100");
    t.type({"VPSCALE", "100,100", "1:20"});
    EXPECT_EQ(texts_on("Layout1"), "Drawing1 Layout1 1:20");
    // The texts of the pasted second title block are plain texts, which don't change with the
    // layout.
    t.type({"PASTEORIG", "VPSCALE", "100,100", "1:10"});
    const std::string both =
        "Drawing1 Layout1 1:10 (PROJECT) (Drawing1) (SHEET) (Plan) (SCALE) (1:50)";
    EXPECT_TRUE(texts_on("Layout1").starts_with(both)) << texts_on("Layout1");
}

TEST_F(TitleBlocks, LetCopiesOfTheirTextsBeNotes) {
    lay_out({"Plan"});
    t.type({"COPY"});
    t.app.feed(cell("scale"));
    t.type({"0,0", "0,50", ""});
    EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:50 (1:50)");

    // Pasting a cell that was cut makes it a part of the title block again. Pasting it a second
    // time gives a plain text. Both must also hold after UNDO.
    t.type({"UNDO", "CUTCLIP"});
    t.app.feed(cell("scale"));
    for (int i = 0; i < 2; ++i) {
        t.type({"PASTEORIG", "PASTEORIG"});
        EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:50 (1:50)");
        t.type({"UNDO", "UNDO"});
    }
    t.type({"PASTEORIG", "PASTEORIG", "VPSCALE", "100,100", "1:20"});
    EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:20 (1:50)");
}

TEST_F(TitleBlocks, KeepATypedScaleAsLongAsItHolds) {
    lay_out({"Plan"});
    write("1:50", "1:50 and 1:10");
    const auto look = [&](double zoom) {
        sheets::viewport_edit_enter(t.app, 0);
        t.app.space().view.pan(30, 20);
        t.app.space().view.zoom_by(zoom);
        sheets::leave_viewport(t.app);
    };
    look(1);
    t.type({"VPSCALE", "100,100", "Lock", "VPSCALE", "100,100", "Unlock"});
    EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:50 and 1:10");
    look(2);
    EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:25");
    write("1:25", "as shown");
    t.type({"VPSCALE", "100,100", "1:25"});
    EXPECT_EQ(texts_on("Plan"), "Drawing1 Plan 1:25");
}

TEST_F(TitleBlocks, TellWhereTheyAreExploded) {
    lay_out({"Plan"});
    t.type({"BLOCK", "Frame", "0,0", "ALL", "LAYOUT", "Set", "Layout1"});
    save_as(root / "House.quvcad");
    const std::string saved = content(root / "House.quvcad");
    for (const bool is_older : {false, true}) {
        Typing next;
        open_in(next, "Copy.quvcad", is_older ? without_notes(saved) : saved);
        next.type({"VPSCALE", "100,100", "1:20", "INSERT", "Frame", "0,0", "EXPLODE", "ALL"});
        // In a block from an older file, the user may have typed this name. So the program keeps
        // it.
        const std::string name = is_older ? "Drawing1" : "Copy";
        EXPECT_EQ(texts_on(next.app.drawing().model.doc, "Layout1"), name + " Layout1 1:20");
    }
}

TEST_F(TitleBlocks, KeepTheirTextsOnOtherPaper) {
    lay_out({"Plan"});
    t.type({"MVIEW", "200,60", "260,100"});
    write("Drawing1", "House");
    write("PROJECT", "BUILDING");
    set_paper("A3");
    EXPECT_EQ(texts_on("Plan"), "House Plan 1:50");
    write("BUILDING", "SITE");
    EXPECT_EQ(t.last_line(), "Replaced in 1 object.");
    t.type({"VPSCALE", "50,200", "Fit"});
    write("1:", "about 1:");
    set_paper("A4");  // this fits the first viewport to the paper again
    const Viewport& first = t.app.drawing().current_layout()->viewports.front();
    EXPECT_EQ(texts_on("Plan"), "House Plan " + layout::scale_label(first.scale));
}

TEST_F(TitleBlocks, TellTheirOwnNameOnACopy) {
    lay_out({"Plan"});
    for (const std::string_view typed : {"Plan", "Ground floor"}) {
        write("Plan", typed);
        t.type({"LAYOUT", "Copy", "Plan"});
        const std::string copy = t.app.drawing().model.doc.layouts.back().name;
        EXPECT_EQ(texts_on(copy), "Drawing1 " + copy + " 1:50");
        t.type({"LAYOUT", "Rename", copy + "=First floor"});
        EXPECT_EQ(texts_on("First floor"), "Drawing1 First floor 1:50");
        t.type({"UNDO", "UNDO"});
    }
}

TEST_F(TitleBlocks, OfAProjectKeepATypedNameThatAFileHasHad) {
    lay_out({"Plan"});
    write("Drawing1", "Mill Lane");
    save_as(root / "Mill Lane.quvcad");
    save_as(root / "Mill Lane 2.quvcad");
    EXPECT_EQ(texts_on("Plan"), "Mill Lane Plan 1:50");
}

TEST_F(TitleBlocks, OfOtherSheetsAreCountedWhenATextIsReplaced) {
    lay_out({"Plan", "Section", "Detail"});
    write("Drawing1", "House");
    EXPECT_EQ(t.last_line(), "2 other layouts also contain this text.");
    write("Detail", "Door");
    EXPECT_EQ(t.last_line(), "Replaced in 1 object.");
    // A copied layout has the same texts as the original one. The program says so after replacing a
    // text, and also after only searching for it.
    t.type({"TEXT", "50,100", "3.5", "0", "-K1", "", "LAYOUT", "Copy", ""});
    write("-K1", "");
    EXPECT_EQ(t.last_line(), "1 other layout also contains this text.");
    write("-K1", "-K21");
    EXPECT_EQ(t.last_line(), "1 other layout also contains this text.");
}

}  // namespace
}  // namespace quv
