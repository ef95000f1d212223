/*
 * Checks that typed markers become signs and line breaks while backslashes from the earlier text
 * stay.
 */
#include "commands/annotate/writing.h"

#include <gtest/gtest.h>

namespace quv::commands {
namespace {

TEST(Writing, OnlyTypedMarkersBreakLines) {
    const std::string path = "S:\\Plans\\part 7";
    struct Case {
        // The text before the edit, the text after it and the expected result. With "S:\Plans\part
        // 7" before, the typed "T:\Plans\parts\p7" keeps the backslashes of "\Plans" and "\part",
        // and just the new "\p" breaks the line.
        std::string before, typed, text;
    };
    const Case cases[]{
        {"", "one\\Ptwo\\pthree", "one\ntwo\nthree"},
        {"", "\\P\\x\\", "\n\\x\\"},
        {"", "%%c20 %%P0.1\\P45%%d, 50%%", "Ø20 ±0.1\n45°, 50%%"},
        {path, path, path},
        {path, "see " + path + ", sheet 2", "see " + path + ", sheet 2"},
        {path, path + "\\Pand " + path, path + "\nand " + path},
        {path, "S:\\Plans 2027\\P\\part 7", "S:\\Plans 2027\n\\part 7"},
        {path, "T:\\Plans\\parts\\p7", "T:\\Plans\\parts\n7"},
        // A backslash that stood there before begins no marker.
        {"S:\\Drawings\\old", "S:\\Drawings\\plans", "S:\\Drawings\\plans"},
        {"S:\\Old\\a", "S:\\Plans\\a", "S:\\Plans\\a"},
        {"S:\\ Plans", "S:\\Plans", "S:\\Plans"},
        {"left\\", "left\\part z", "left\\part z"},
        {"in S:\\old, sheet 2", "see S:\\plans, sheet 3", "see S:\\plans, sheet 3"},
    };
    for (const Case& c : cases) EXPECT_EQ(with_signs_and_lines(c.typed, c.before), c.text);
}

}  // namespace
}  // namespace quv::commands
