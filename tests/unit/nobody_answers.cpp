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
/// or drawings that the program would ask to recover.
class NobodyAnswers : public testing::Environment {
    void SetUp() override {
        answers_.emplace([](const auto&) { return std::nullopt; });
        std::string name = (fs::temp_directory_path() / "quvcad-home-XXXXXX").string();
        home_ = ::mkdtemp(name.data());
        ::setenv("HOME", home_.c_str(), 1);
        ::setenv("TMPDIR", home_.c_str(), 1);
    }
    void TearDown() override {
        answers_.reset();
        fs::remove_all(home_);
    }

    fs::path home_;
    std::optional<quv::platform::AutomaticAnswers> answers_;
};
const auto* const nobody = testing::AddGlobalTestEnvironment(new NobodyAnswers);

}  // namespace
