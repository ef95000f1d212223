#include <gtest/gtest.h>

#include "base/fonts/fonts.h"
#include "drawn.h"

namespace quv {
namespace {

TEST(TextBox, HoldsAllLines) {
    const double width = fonts::line_width("DejaVu Sans", "wide line", 2);
    const struct {
        TextAlign align;
        double left;
    } cases[] = {{TextAlign::Left, 0}, {TextAlign::Center, -width / 2}, {TextAlign::Right, -width}};
    for (const auto& [align, left] : cases) {
        const auto box =
            text::rotated_box("DejaVu Sans", {10, 10}, 2, pi / 2, "a\nwide line", align);
        // The text runs upwards. So the second line lies to the right of the first one.
        EXPECT_TRUE(near(box[0], {13.2, 10 + left}, 1e-9));
        EXPECT_TRUE(near(box[1], {13.2, 10 + left + width}, 1e-9));
        EXPECT_TRUE(near(box[2], {8, 10 + left + width}, 1e-9));
        EXPECT_TRUE(near(box[3], {8, 10 + left}, 1e-9));
    }
    const auto empty = text::rotated_box("DejaVu Sans", {}, 2, 0, "", TextAlign::Left);
    EXPECT_TRUE(near(empty[2], {0.6, 2}));
}

TEST(TextWrap, BreaksBetweenWords) {
    const double two = fonts::line_width("DejaVu Sans", "one two", 1);
    const struct {
        const char* text;
        double width;
        const char* wrapped;
    } cases[] = {
        {"one two three", 0, "one two three"},
        {"one two three", two + 0.01, "one two\nthree"},
        {"one two three", two - 0.01, "one\ntwo\nthree"},
        {"one   two\n\nthree", 100, "one two\n\nthree"},
        {"incomprehensibilities", 1, "incomprehensibilities"},
        {"first-floor/plan", 1, "first-floor/plan"},
        // Chinese and Thai have no spaces between words, but Korean has. A line never begins with a
        // punctuation mark.
        {"図面、部屋 plan", 1, "図\n面、\n部\n屋\nplan"},
        {"ภาษาไทย", 1, "ภาษา\nไทย"},
        {"한국어 도면", 1, "한국어\n도면"},
        // A wrapped line runs in the direction of its paragraph, even if all of its own letters run
        // in the opposite direction.
        {"אולם Inter 3", 1, "אולם\n\u200FInter\n\u200F3"},
        {"Inter אולם\n3 אולם", 1, "Inter\n\u200Eאולם\n\u200F3\nאולם"},
        {"من 200-240 ملم", 1, "من\n\u061C200-240\nملم"},
    };
    for (const auto& c : cases) EXPECT_EQ(text::wrap_to_width(c.text, 1, c.width), c.wrapped);
}

Table sample_table() {
    Table table;
    table.p = {100, 50};
    table.rows = {10, 6, 6};
    table.cols = {20, 30};
    table.title = true;
    table.cells = {{"Doors", "unseen"}, {"Type", "Width"}, {"", "90"}};
    return table;
}

TEST(TableGraphics, DrawTheGridAndPlaceTheTexts) {
    Drawing drawing;
    const Entity entity = entity_of(Shared<Table>(sample_table()));
    // The table draws its top and its right side. For each row, it draws the line below the row and
    // the left side of each cell.
    EXPECT_EQ(drawing.draw(entity).lines.size(), 2u + 2 + 3 + 3);
    EXPECT_EQ(drawing.bounds(entity), (BBox{{100, 28}, {150, 50}}));

    std::vector<TextLabel> labels;
    tess::collect_labels(entity, drawing.styles(), 0xFFFFFFFF, labels);
    ASSERT_EQ(labels.size(), 4u);
    EXPECT_EQ(labels[0].text.view(), "Doors");
    EXPECT_TRUE(near(labels[0].p, {125, 43.75}));
    EXPECT_EQ(labels[0].align, TextAlign::Center);
    EXPECT_TRUE(near(labels[2].p, {135, 35.75}));
    EXPECT_TRUE(near(labels[3].p, {121.25, 29.75}));
    EXPECT_EQ(labels[3].align, TextAlign::Left);

    const Table two_lines{.rows = {10}, .cols = {30}, .cells = {{"Area\n[m2]"}}, .th = 2.5};
    labels.clear();
    tess::collect_labels(entity_of(Shared<Table>(two_lines)), drawing.styles(), 0, labels);
    EXPECT_TRUE(near(labels.at(0).p, {1.25, -4.25}));  // 2 units higher than a text of one line
}

TEST(TableGraphics, FindTheCellUnderAPoint) {
    Table table = sample_table();
    const struct {
        P point;
        int row, column;  // -1 means that the point lies in no cell
    } cases[] = {{{101, 49}, 0, 0}, {{149, 49}, 0, 0},  {{149, 39}, 1, 1}, {{101, 29}, 2, 0},
                 {{99, 49}, -1, 0}, {{151, 49}, -1, 0}, {{101, 27}, -1, 0}};
    for (const double turn : {0.0, 1.0}) {
        table.rot = turn;
        for (const auto& [point, row, column] : cases) {
            const P away = point - table.p, along = at_angle(turn);
            const auto cell =
                table::cell_at(table, table.p + along * away.x + left_of(along) * away.y);
            ASSERT_EQ(cell.has_value(), row >= 0);
            if (!cell) continue;
            EXPECT_EQ(cell->row, static_cast<std::size_t>(row));
            EXPECT_EQ(cell->column, static_cast<std::size_t>(column));
        }
    }
}

}  // namespace
}  // namespace quv
