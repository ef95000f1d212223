#include "model/percent_codes.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

TEST(TypedText, IsTakenAsItWasMeant) {
    const std::string path = "S:\\Plans\\part 7";
    struct Case {
        std::string before, typed, line, lines;
    };
    const Case cases[]{
        {"", "one\\Ptwo\\pthree", "one\\Ptwo\\pthree", "one\ntwo\nthree"},
        {"", "%%c20 %%P0.1\\P45%%d, 50%%", "Ø20 ±0.1\\P45°, 50%%", "Ø20 ±0.1\n45°, 50%%"},
        {"Door", "Door\\P%%c3", "Door\\PØ3", "Door\nØ3"},
        // The text was a path before. If the user corrects the name of a folder, a "\P" in it is no
        // line break.
        {path, "see " + path + ", %%c3", "see " + path + ", Ø3", "see " + path + ", Ø3"},
        // Codes that the text already had before the edit stay as they are.
        {"50 %%c", "50 %%c ", "50 %%c ", "50 %%c "},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(text::as_meant(c.typed, text::Lines::One, c.before), c.line);
        EXPECT_EQ(text::as_meant(c.typed, text::Lines::Several, c.before), c.lines);
    }
}

}  // namespace
}  // namespace quv
