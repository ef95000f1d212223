/*
 * Checks how command line arguments become start options, one list of arguments per case.
 */
#include "ui/start.h"

#include <gtest/gtest.h>

namespace quv::ui {
namespace {

TEST(Start, ReadsSwitchesAndTheFirstExistingFile) {
    const std::string here = "/tmp";
    struct Case {
        std::vector<std::string> arguments;
        std::optional<std::string> benchmark;
        std::optional<std::uint64_t> stress;
        std::optional<std::filesystem::path> file;
    };
    // A bare --bench yields 1000000, but --stress has no such default: without a whole number, as
    // with "12x", it stays empty, and the file after it is still found. In the last case,
    // "/no/such/file" doesn't exist, so "/tmp" is taken, and "/" comes too late.
    const Case cases[]{
        {{}, {}, {}, {}},
        {{"--bench"}, "1000000", {}, {}},
        {{"--bench", "+25"}, "+25", {}, {}},
        {{"--stress"}, {}, {}, {}},
        {{"--stress", ""}, {}, {}, {}},
        {{"--stress", "12x", here}, {}, {}, here},
        {{"--stress", "+500"}, {}, 500, {}},
        {{"--stress5", "/no/such/file", here, "/"}, {}, {}, here},
    };
    for (const Case& c : cases) {
        const StartOptions options = parse_arguments(c.arguments);
        const std::string shown = testing::PrintToString(c.arguments);
        EXPECT_EQ(options.benchmark, c.benchmark) << shown;
        EXPECT_EQ(options.stress, c.stress) << shown;
        EXPECT_EQ(options.file, c.file) << shown;
    }
}

}  // namespace
}  // namespace quv::ui
