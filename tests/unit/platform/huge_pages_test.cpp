#include <gtest/gtest.h>

#include <cstdint>
#include <fstream>
#include <vector>

#include "platform/memory.h"

// Tests the program's own `operator new` (huge_pages.cpp), which is linked into this test program.
namespace quv {
namespace {

#ifndef QUVCAD_SANITIZE  // sanitizers have their own `operator new`, and free memory later
TEST(HugePages, HoldLargeBlocks) {
    const std::vector<char> block(3 << 20);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block.data()) % (2 << 20), 0U);
}

long pages_in_use() {
    long all = 0, in_use = 0;
    std::ifstream("/proc/self/statm") >> all >> in_use;
    return in_use;
}

TEST(HugePages, GoBackToTheSystem) {
    platform::return_memory();
    const long before = pages_in_use();
    std::vector<std::vector<char>> blocks(400);
    for (auto& block : blocks) block.resize(500'000);
    const long full = pages_in_use();
    blocks.clear();
    platform::return_memory();
    EXPECT_LT(pages_in_use() - before, (full - before) / 20);
}
#endif

}  // namespace
}  // namespace quv
