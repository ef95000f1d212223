/*
 * Opens a page while `PATH` leads to no program, and expects a message with the unchanged address
 * and the reason from the system.
 */
#include "app/interface/web_pages.h"

#include <gtest/gtest.h>

#include "typing.h"
#include "variable.h"

namespace quv {
namespace {

TEST(WebPages, SayWhenThereIsNoBrowser) {
    const Variable path("PATH", "/nowhere");
    Typing t;
    open_url(t.app, "https://quvcad.example/$(touch x)");
    t.app.jobs.finish(t.app, "Opening a web page");
    EXPECT_EQ(t.last_line(),
              "Could not open https://quvcad.example/$(touch x): No such file or directory");
}

}  // namespace
}  // namespace quv
