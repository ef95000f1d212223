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
        // The old text was a file path. When the user corrects the name of a folder, a "\P" in the
        // path doesn't mean a line break.
        {path, "see " + path + ", %%c3", "see " + path + ", Ø3", "see " + path + ", Ø3"},
        // A code that was already in the text before the edit stays as it is.
        {"50 %%c", "50 %%c ", "50 %%c ", "50 %%c "},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(text::interpret_typed(c.typed, text::Lines::One, c.before), c.line);
        EXPECT_EQ(text::interpret_typed(c.typed, text::Lines::Several, c.before), c.lines);
    }
}

}  // namespace
}  // namespace quv
