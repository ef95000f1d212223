#include "app/input/command_line.h"

#include <gtest/gtest.h>

#include "app/interface/tools.h"

namespace quv {
namespace {

TEST(CommandLine, SuggestsWhatOneIsLookingFor) {
    const std::pair<std::string_view, std::string_view> first_of[] = {
        {"l", "LINE"},          // LINE is the first suggestion, which Enter would start
        {"plot", "PLOT"},       // PLOTWINDOW also matches, but comes later
        {"polyline", "PLINE"},  // found by the label of its tool
        {"duplicate", "OVERKILL"},
        {"bevels", "CHAMFER"},
        {"rounds edges", "FILLET"},
        {"print", "PLOT"},
    };
    for (const auto& [typed, command] : first_of) {
        CommandLineState line;
        line.input = typed;
        line.suggest();
        ASSERT_FALSE(line.suggestions.empty()) << typed;
        EXPECT_LE(line.suggestions.size(), 6u) << typed;
        EXPECT_EQ(line.suggestions.front()->command, command) << typed;
    }
}

}  // namespace
}  // namespace quv
