#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "platform/fresh_heap.h"
#include "platform/memory.h"

// Replaces `operator new` and `operator delete` in the whole program. Large blocks get huge pages
// of 2 MB: new memory comes page by page, which takes most of the time with large drawings, and a
// huge page takes no longer than a small one. `operator new` also checks the `MemoryLimit`.
namespace {

constexpr std::size_t large = 1 << 20, huge_page = 2 << 20;

/// Fixes the size from which on a block is given back to the system as soon as it is freed. By
/// default the C library raises this size after the first large block. Further large blocks then
/// lie in heaps that keep their freed memory.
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
// Does the same as in the standard library. It is needed here, since the sanitizers bring one that
// takes its blocks from elsewhere.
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
