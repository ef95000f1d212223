#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>

#include "platform/file_dialog.h"

namespace {

namespace fs = std::filesystem;

/// Prepares each test of this program. File dialogs are cancelled at once, since no user could
/// answer them. The home folder and the folder for temporary files are empty. So there are no
/// settings of a real user, and no drawings that the program would offer to recover.
class IsolatedTests : public testing::EmptyTestEventListener {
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
    testing::UnitTest::GetInstance()->listeners().Append(new IsolatedTests);
    return true;
}();

}  // namespace
