/*
 * Checks how the texts inside geometry are read, replaced and visited, for plain text, leaders,
 * dimensions and tables. Reading must give what the user wrote, not the lines that wrapping made
 * of it. Writing has to keep derived data up to date: the wrapped lines of a text, and the column
 * widths and row heights of a table.
 */
#include "model/editable_text.h"

#include <gtest/gtest.h>

#include "base/fonts/fonts.h"

namespace quv {
namespace {

using Texts = std::vector<std::string_view>;

TEST(EditableText, IsWhatAUserHasWritten) {
    // `src` has the words as written and `s` has the wrapped lines. `src` counts only while the
    // width `mw` isn't 0, as `single` shows.
    const Text wrapped{.h = 2, .s = "one\ntwo", .mw = 1, .src = "one two", .has_src = true};
    Text single = wrapped;
    single.mw = 0;
    const Geom table = Shared(Table{.rows = {1, 1}, .cols = {1}, .cells = {{"a"}}});
    const struct {
        Geom geom;
        std::optional<table::Cell> cell;
        // No value means that there is nothing to edit, such as a line, or a table without a
        // chosen cell. An empty string means an editable place without text.
        std::optional<std::string> text;
        Texts all;
    } cases[] = {
        {wrapped, {}, "one two", {"one two"}},
        {single, {}, "one\ntwo", {"one\ntwo"}},
        {Leader{{}, "note"}, {}, "note", {"note"}},
        {Shared(Dim{}), {}, "", {}},
        {Shared(Dim{.over = "<> m"}), {}, "<> m", {"<> m"}},
        {table, {}, {}, {"a"}},
        {table, table::Cell{0, 0}, "a", {"a"}},
        {table, table::Cell{1, 0}, "", {"a"}},
        {Line{}, {}, {}, {}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(geom::editable_text(c.geom, c.cell), c.text);
        EXPECT_EQ(geom::texts_of(c.geom), c.all);
    }
}

TEST(EditableText, IsPutBackWhereItStood) {
    // The width 1 is so narrow that each word gets its own line.
    Geom text = Text{.h = 2, .mw = 1};
    geom::set_text(text, "one two");
    EXPECT_EQ(std::get<Text>(text).s, std::string_view("one\ntwo"));
    geom::visit_texts(text, [](std::string& words) { words += " three"; });
    EXPECT_EQ(std::get<Text>(text).src, std::string_view("one two three"));
    EXPECT_EQ(std::get<Text>(text).s, std::string_view("one\ntwo\nthree"));

    Geom dim = Shared(Dim{.over = "x"});
    // Both texts stand for the measured value, so the override must be removed, not stored.
    for (const std::string_view measured : {"", "<>"}) {
        geom::set_text(dim, "y");
        geom::set_text(dim, measured);
        EXPECT_FALSE(std::get<Shared<Dim>>(dim)->over);
    }

    Geom table = Shared(Table{.rows = {1, 1, 1}, .cols = {1, 1}, .cells = {{"a", "b"}}});
    const Geom before = table;
    // A text in column 1 needs a cell before it. This empty cell is visited too and becomes "!".
    // Row 1 gets no cells.
    geom::set_text(table, "x", table::Cell{2, 1});
    // Without a cell, setting the text of a table does nothing.
    geom::set_text(table, "nowhere");
    geom::visit_texts(table, [](std::string& cell) { cell += "!"; });
    EXPECT_EQ(geom::texts_of(table), (Texts{"a!", "b!", "!", "x!"}));
    // `before` shared its table with the changed one, so writing must have made a copy first.
    EXPECT_EQ(geom::texts_of(before), (Texts{"a", "b"}));
}

double width_of(std::string_view line, double height) {
    return fonts::line_width(fonts::default_family, line, height);
}

/// Columns and rows of a table grow with their texts. They don't shrink when a text gets shorter.
TEST(EditableText, GetsItsRoomInATable) {
    const std::string name = "Papiermühle aus Samarkand";
    // A column needs 2 more than the width of its text at the height 2.
    const double wide = width_of(name, 2) + 2;
    struct Case {
        table::Cell cell;
        std::string text;
        std::vector<double> rows, cols;
    };
    // The title spans both columns. With the first at 20, the second must take the rest, wide -
    // 20.
    const Case cases[]{{{1, 0}, "12", {6, 6, 6}, {20, 10}},
                       {{1, 0}, name, {6, 6, 6}, {wide, 10}},
                       {{1, 1}, "a\nb\nc", {6, 10.4, 6}, {20, 10}},
                       {{0, 0}, name, {6, 6, 6}, {20, wide - 20}}};  // row 0 is the title
    for (const Case& c : cases) {
        Geom geom = Shared(Table{.rows = {6, 6, 6}, .cols = {20, 10}, .title = true, .th = 2});
        // The short "x" comes second and must leave the sizes as the first text made them.
        for (const std::string& text : {c.text, std::string("x")}) {
            geom::set_text(geom, text, c.cell);
            const Table& table = *std::get<Shared<Table>>(geom);
            EXPECT_EQ(table.rows, c.rows) << c.text;
            EXPECT_EQ(table.cols, c.cols) << c.text;
        }
    }
    // A low row reduces the text height of its cells. If a cell gets a second line, the row becomes
    // higher. Its texts then grow, and need a wider column.
    Geom low = Shared(Table{.rows = {2}, .cols = {20, 1}, .th = 2});
    geom::set_text(low, name, table::Cell{0, 0});
    geom::set_text(low, "a\nb", table::Cell{0, 1});
    // The first column must fit the name at the full height 2, although that text was set while
    // the row was still low.
    EXPECT_DOUBLE_EQ(std::get<Shared<Table>>(low)->cols[0], wide);
}

}  // namespace
}  // namespace quv
