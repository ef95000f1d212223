#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "platform/fresh_heap.h"
#include "platform/memory.h"

// Fresh pages are what large drawings wait for most, and a huge page costs as much
// as a small one. The system gives them to blocks that ask for them.
namespace {

constexpr std::size_t small = 1 << 18, large = 1 << 20, huge_page = 2 << 20;

void* large_block(std::size_t size) {
    void* block = std::aligned_alloc(huge_page, size);
    if (block) ::madvise(block, size, MADV_HUGEPAGE);
    return block;
}

}  // namespace

void* operator new(std::size_t size) {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::take(size);
    if (size > small) quv::platform::take_memory(size);
    for (;;) {
        void* block =
            size < large ? std::malloc(std::max<std::size_t>(size, 1)) : large_block(size);
        if (block) return block;
        const std::new_handler make_room = std::get_new_handler();
        if (!make_room) throw std::bad_alloc();
        make_room();
    }
}
void operator delete(void* block) noexcept {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::give_back(block);
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept { operator delete(block); }
