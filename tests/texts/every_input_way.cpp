#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "base/text.h"
#include "model/editable_text.h"
#include "session/sandbox.h"
#include "session/session.h"

// Checks that a text gives the same result in the drawing, wherever the user enters it: in the
// command line, in the text editor or in a palette, typed or pasted.
namespace quv {
namespace {

using Script = std::vector<std::string_view>;

struct InputWay {
    std::string_view name;
    Script way;     // leads to the place where the text is typed
    Script end;     // ends the typing, such as "!press OK"
    bool in_field;  // whether a text field takes the text, not the command line
    // `lines` is the text in the drawing after typing "a\Pb". `paragraph` is the text after pasting
    // the three lines "One", "" and "E".
    std::string_view lines, paragraph;
};

constexpr std::string_view one_line = "a\\Pb", two_lines = "a¶b";

const Script paragraph_of_text{"MTEXT", "0,100", "60,80", "!type old", "!press OK"},
    dimension{"DIMLINEAR", "0,60", "40,60", "0,90"};

Script followed_by(Script first, const Script& more) {
    first.insert(first.end(), more.begin(), more.end());
    return first;
}

const InputWay input_ways[]{
    {"TEXT", {"TEXT", "0,50", "5", "0"}, {""}, false, one_line, "One|E"},
    {"MTEXT", {"MTEXT", "0,100", "60,80"}, {"!press OK"}, true, two_lines, "One¶¶E"},
    {"MLEADER", {"MLEADER", "0,60", "20,70", ""}, {"!press OK"}, true, two_lines, "One¶¶E"},
    {"TEXTEDIT",
     followed_by(paragraph_of_text, {"!click 3 98 double", "!key Ctrl+A"}),
     {"!press OK"},
     true,
     two_lines,
     "One¶¶E"},
    {"a cell",
     {"TABLE", "1", "1", "40", "8", "No", "0,100", "!click 3 97 double"},
     {"!press OK"},
     true,
     two_lines,
     "One¶¶E"},
    {"FIND", followed_by(paragraph_of_text, {"FIND", "old"}), {}, false, two_lines, "One¶¶E"},
    {"FIND in a text of one line",
     {"TEXT", "0,50", "5", "0", "old", "", "FIND", "old"},
     {},
     false,
     two_lines,
     "One¶¶E"},
    {"the palette",
     followed_by(paragraph_of_text,
                 {"PROPERTIES", "!click 3 98", "!press Contents", "!key Ctrl+A"}),
     {},
     true,
     two_lines,
     "One¶¶E"},
    {"Quick Properties",
     followed_by(paragraph_of_text,
                 {"!key Ctrl+Shift+P", "!click 3 98", "!press Contents", "!key Ctrl+A"}),
     {},
     true,
     two_lines,
     "One¶¶E"},
    {"the text of a dimension",
     followed_by(dimension, {"!key Ctrl+Shift+P", "!click 10 90", "!press Text override"}),
     {},
     true,
     two_lines,
     "One  E"},
};

struct Writing {
    session::Sandbox sandbox;
    std::string said;
    session::ScriptSession session{{}, [this](std::string_view line) { said = line; }};

    void run(const Script& script) {
        for (const std::string_view line : script) session.run(line);
    }
    /// Returns all texts of the drawing, except the first one, which is only there to be copied.
    std::string written() {
        std::string all;
        const EntityStore& entities = session.app().space().doc.entities;
        for (EntityIndex i = 1; i < entities.size(); ++i) {
            if (!entities.at(i)) continue;
            for (const std::string_view text : geom::texts_of(entities.at(i)->geom))
                all += (all.empty() ? "" : "|") + replace_all(text, "\n", "¶");
        }
        return all;
    }
};

std::string text_written_by(const InputWay& input, std::string_view typed,
                            std::string_view copied = {}) {
    Writing writing;
    writing.run({"TEXT", "0,0", "5", "0", "Hall", "", "!click 2 2", "!key Ctrl+C", "!key Escape"});
    writing.run(input.way);
    if (!typed.empty()) {
        writing.session.run((input.in_field ? "!type " : "") + std::string(typed));
    } else {
        if (!copied.empty()) writing.session.run("!clipboard " + std::string(copied));
        writing.run({"!key Ctrl+V"});
        if (!input.in_field) writing.run({""});
    }
    writing.run(input.end);
    return writing.written();
}

TEST(Texts, MeanTheSameByEveryWay) {
    for (const InputWay& input : input_ways) {
        EXPECT_EQ(text_written_by(input, "%%c50"), "Ø50") << input.name;
        EXPECT_EQ(text_written_by(input, "a\\Pb"), input.lines) << input.name;
        EXPECT_EQ(text_written_by(input, {}), "Hall") << input.name;
        EXPECT_EQ(text_written_by(input, {}, "One\n\nE"), input.paragraph) << input.name;
    }
}

/// A text that is too long for its cell.
constexpr std::string_view long_name = "Papiermühle aus Samarkand, Leihgabe des Museums";
const std::string typed = "!type " + std::string(long_name),
                  copied = "!clipboard " + std::string(long_name),
                  put_in = "!set Contents=" + std::string(long_name);

TEST(Texts, WidenTheirColumnByEveryWay) {
    const Script cell{"TABLE", "2", "1", "40", "8", "No", "0,100", "!click 3 97 double"};
    const Script ways[]{
        followed_by(cell, {typed, "!press OK"}),
        followed_by(cell, {copied, "!key Ctrl+V", "!press OK"}),
        followed_by(cell, {"!type old", "!press OK", "FIND", "old", long_name}),
        {"!choose list.csv", "DATALINK", "New", "0,100", "!click 3 97 double", typed, "!press OK"},
        // A column also gets wider if the text height of one of its cells is increased.
        followed_by(cell, {"!key Escape", "!click 3 92", "PROPERTIES", "!set Text height=1",
                           "!key Escape", "!click 3 97 double", typed, "!press OK", "!click 3 92",
                           "!set Text height=2.5"}),
        {"TABLE", "2", "1", "40", "8", "Yes", "0,100", "!click 3 97 double", "!key Ctrl+A", typed,
         "!press OK", "!click 3 92", "PROPERTIES", "!press Title row"}};
    std::vector<double> widths;
    for (const Script& way : ways) {
        Writing writing;
        // One cell of the linked table has two lines, so that its rows are as high as in the other
        // tables.
        std::ofstream("list.csv") << ",Count\nx,\"1\n2\"\n";
        writing.run(way);
        widths.push_back(writing.session.app().space().doc.entity(0)->table()->cols[0]);
    }
    EXPECT_GT(widths[0], 80);
    EXPECT_EQ(widths, std::vector<double>(std::size(ways), widths[0]));
}

TEST(Texts, FitIntoTitleBlocksByEveryWay) {
    const Script ways[]{{"!click 30 19 double", "!key Ctrl+A", typed, "!press OK"},
                        {"FIND", "Drawing1", long_name},
                        {"!click 30 19", "PROPERTIES", put_in}};
    std::vector<double> heights;
    for (const Script& way : ways) {
        Writing writing;
        writing.run(followed_by({"LAYOUT", "New", "Sheet"}, way));
        const Document& sheet = writing.session.app().space().doc;
        sheet.entities.for_each([&](EntityIndex, const Entity& entity) {
            const Text* text = entity.as<Text>();
            if (text && text->s == long_name) heights.push_back(text->h);
        });
    }
    ASSERT_EQ(heights.size(), std::size(ways));
    EXPECT_LT(heights[0], 4);
    EXPECT_EQ(heights, std::vector<double>(std::size(ways), heights[0]));
}

TEST(Texts, AreFoundAsTheyWereTyped) {
    Writing writing;
    writing.run({"MTEXT", "0,100", "60,80", "!type %%c50", "!press OK", "FIND", "%%c50", ""});
    EXPECT_EQ(writing.said, "1 match found.");
    writing.run({"MTEXT", "0,50", "60,20", "!type a\\Pb", "!press OK", "FIND", "a\\Pb", "c\\Pd"});
    EXPECT_EQ(writing.written(), "c¶d");
    writing.run({"FIND", "d", "S:\\Plans", "FIND", "S:\\Plans", "T:\\Plans"});
    EXPECT_EQ(writing.written(), "c¶T:\\Plans");
    writing.run({"FIND", "Plans", "Plans\\Paper"});
    EXPECT_EQ(writing.written(), "c¶T:\\Plans\\Paper");
}

}  // namespace
}  // namespace quv
