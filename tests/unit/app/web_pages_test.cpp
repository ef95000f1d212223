#include "app/interface/web_pages.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "typing.h"

namespace quv {
namespace {

TEST(WebPages, SayWhenThereIsNoBrowser) {
    const std::string path = std::getenv("PATH");
    ::setenv("PATH", "/nowhere", 1);
    Typing t;
    open_url(t.app, "https://quvcad.example/$(touch x)");
    ::setenv("PATH", path.c_str(), 1);
    EXPECT_EQ(t.last_line(),
              "Could not open https://quvcad.example/$(touch x): No such file or directory");
}

}  // namespace
}  // namespace quv
