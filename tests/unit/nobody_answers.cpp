#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>

#include "platform/file_dialog.h"

namespace {

namespace fs = std::filesystem;

/// Nobody sits before these tests: a question for a file counts as cancelled,
/// instead of waiting on whatever desktop there is. Nor has anybody left settings,
/// or drawings that the program would ask to recover, and neither has the last test.
class NobodyAnswers : public testing::EmptyTestEventListener {
    void OnTestProgramStart(const testing::UnitTest&) override {
        temporary_ = fs::temp_directory_path();
    }
    void OnTestStart(const testing::TestInfo&) override {
        answers_.emplace([](const auto&) { return std::nullopt; });
        std::string name = (temporary_ / "quvcad-home-XXXXXX").string();
        home_ = ::mkdtemp(name.data());
        ::setenv("HOME", home_.c_str(), 1);
        ::setenv("TMPDIR", home_.c_str(), 1);
    }
    void OnTestEnd(const testing::TestInfo&) override {
        answers_.reset();
        std::error_code written_late;
        fs::remove_all(home_, written_late);
    }

    fs::path temporary_, home_;
    std::optional<quv::platform::AutomaticAnswers> answers_;
};
const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new NobodyAnswers);
    return true;
}();

}  // namespace
