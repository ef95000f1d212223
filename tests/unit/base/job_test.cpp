/*
 * Checks that an exception in a job reaches the log with the job's name, and that the caller gets
 * an empty result instead of the exception.
 */
#include "base/job.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <stdexcept>

#include "base/logging.h"

namespace quv {
namespace {

TEST(Job, LogsWhyItGaveNoResult) {
    ::setenv("QUVCAD_LOG", "info", 1);
    logging::set_up();
    testing::internal::CaptureStderr();
    Job<int> job("Plotting", []() -> int { throw std::runtime_error("there is no ink"); });
    EXPECT_FALSE(job.take());
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(said.ends_with("\"Plotting\" failed: there is no ink\n")) << said;
    ::unsetenv("QUVCAD_LOG");
    // Sets up logging again without the variable, so that later tests don't keep this level.
    logging::set_up();
}

}  // namespace
}  // namespace quv
