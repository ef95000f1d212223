#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "platform/fresh_heap.h"
#include "platform/memory.h"

// Replaces `operator new` and `operator delete` in the whole program, for two reasons:
//
// - Large blocks get huge pages of 2 MB. The system provides new memory page by page, and takes no
//   longer for a huge page than for a small one. So the memory for a large drawing is ready much
//   sooner.
// - `operator new` checks the `MemoryLimit`.
namespace {

constexpr std::size_t large = 1 << 20, huge_page = 2 << 20;

/// Makes the C library give each block of this size or more back to the system as soon as it is
/// freed. By default the library raises this size after the first large block. Further large blocks
/// then lie in heaps that keep their freed memory.
[[maybe_unused]] const int fixed_threshold = ::mallopt(M_MMAP_THRESHOLD, large);

void* large_block(std::size_t size) {
    void* block = nullptr;
    if (::posix_memalign(&block, huge_page, size) != 0) return nullptr;
    ::madvise(block, size, MADV_HUGEPAGE);
    return block;
}

void* block_of(std::size_t size) {
    if (size >= large) return large_block(size);
    return std::malloc(std::max<std::size_t>(size, 1));
}

}  // namespace

void* operator new(std::size_t size) {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::take(size);
    if (size > large / 4) quv::platform::take_memory(size);
    for (;;) {
        if (void* block = block_of(size)) return block;
        const std::new_handler make_room = std::get_new_handler();
        if (!make_room) throw std::bad_alloc();
        make_room();
    }
}
// This function does the same as that of the standard library. It is defined because the sanitizers
// would otherwise use their own version, which takes its blocks from another heap.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    try {
        return operator new(size);
    } catch (...) {
        return nullptr;
    }
}
void operator delete(void* block) noexcept {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::give_back(block);
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept { operator delete(block); }

void quv::platform::return_memory() { ::malloc_trim(0); }
