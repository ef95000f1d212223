#include <gtest/gtest.h>

#include "platform/file_dialog.h"

namespace {

/// Nobody sits before these tests: a question for a file counts as cancelled,
/// instead of waiting on whatever desktop there is.
class NobodyAnswers : public testing::Environment {
    void SetUp() override {
        quv::platform::answer_file_questions([](const auto&) { return std::nullopt; });
    }
};
const auto* const nobody = testing::AddGlobalTestEnvironment(new NobodyAnswers);

}  // namespace
