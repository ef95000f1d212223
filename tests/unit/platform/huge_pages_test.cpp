#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <fstream>
#include <vector>

#include "base/tasks.h"
#include "platform/memory.h"

// The program's own `operator new` is the one that is linked.
namespace quv {
namespace {

TEST(HugePages, HoldLargeBlocks) {
    const std::vector<char> block(3 << 20);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block.data()) % (2 << 20), 0U);
}

/// As many threads as there are take and give back blocks that share huge pages.
TEST(HugePages, GiveEachBlockToOneOwner) {
    std::atomic<int> spoilt = 0;
    tasks::for_each_index(16, [&](std::size_t owner) {
        std::vector<std::vector<std::size_t>> blocks(8);
        for (std::size_t turn = 0; turn < 40; ++turn) {
            std::vector<std::size_t>& block = blocks[turn * owner % blocks.size()];
            for (const std::size_t word : block) spoilt += word != owner;
            block = std::vector<std::size_t>((256 << 10) / 8 + turn * 800, owner);
        }
    });
    EXPECT_EQ(spoilt, 0);
}

#ifndef QUVCAD_SANITIZE  // the sanitizers keep for a while what is given back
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
