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

}  // namespace
}  // namespace quv
