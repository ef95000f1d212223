#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

// The program's own `operator new` is the one that is linked.
TEST(HugePages, HoldLargeBlocks) {
    const std::vector<char> block(3 << 20);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block.data()) % (2 << 20), 0U);
}
