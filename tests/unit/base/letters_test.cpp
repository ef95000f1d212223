/*
 * Checks the letter functions on Latin, Greek, Cyrillic, Georgian and Chinese text, and then the
 * comparison of names that ignores case. Each test passes literals straight to the functions, so
 * the tests share no state and can run in any order.
 */
#include "base/letters.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

TEST(Letters, KnowEveryAlphabet) {
    EXPECT_EQ(upper_case("Straße, ŏδός, 3b"), "STRASSE, ŎΔΌΣ, 3B");
    EXPECT_EQ(lower_case("ÉCOLE ΟΔΟΣ"), "école οδος");
    EXPECT_TRUE(is_letter(U'ß') && is_letter(U'字') && !is_letter(U'3') && !is_letter(U'.'));
    EXPECT_TRUE(is_upper_case(U'Ä') && is_lower_case(U'ä') && !is_lower_case(U'字'));
}

/// Checks the capitals with which words begin. Georgian letters and Chinese characters stay as they
/// are.
TEST(Letters, BeginWords) {
    const std::pair<const char*, const char*> capitals[] = {{"d", "D"}, {"д", "Д"},   {"ß", "SS"},
                                                            {"ა", "ა"}, {"厨", "厨"}, {"7", "7"}};
    for (const auto& [letter, expected] : capitals) EXPECT_EQ(capital(letter), expected);
}

TEST(Letters, TellNamesApart) {
    struct Case {
        const char *one, *other;
        bool same;
    };
    // Case is ignored but accents count. ß equals its own capital ẞ but not "ss", so comparing the
    // results of upper_case, which turns ß into SS, would be wrong here.
    const Case cases[]{
        {"A-WALL", "a-wall", true}, {"TÜREN", "türen", true}, {"ΤΟΊΧΟΣ", "τοίχος", true},
        {"ДВЕРИ", "двери", true},   {"MAẞE", "maße", true},   {"Maße", "Masse", false},
        {"Türen", "Turen", false},  {"Wall", "Walls", false}, {"TÜREN", "tu\u0308ren", true}};
    for (const Case& c : cases) EXPECT_EQ(same_name(c.one, c.other), c.same) << c.one;
    const std::string names[]{"Walls", "WALLS", "Doors"};
    // An exact spelling wins over an earlier name that differs only in case. Without one, the
    // first match counts.
    EXPECT_EQ(find_name(names, "WALLS") - names, 1);
    EXPECT_EQ(find_name(names, "walls") - names, 0);
    EXPECT_EQ(existing_spelling(names, "doors"), "Doors");
    EXPECT_EQ(existing_spelling(names, "roof"), "roof");
}

}  // namespace
}  // namespace quv
