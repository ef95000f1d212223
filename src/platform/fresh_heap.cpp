#include "platform/fresh_heap.h"

#include <sys/mman.h>

#include <bit>
#include <new>
#include <utility>

namespace quv::platform::fresh_heap {
namespace {

/// The header before each block of memory. The size of a block is a power of two. A freed block is
/// used again for the next request of the same size.
struct alignas(16) Head {
    int size_bits;
    Head* next_free;
};
Head* free_blocks[64];
std::byte *first = nullptr, *next = nullptr, *end = nullptr;

}  // namespace

void begin() {
    // This only reserves addresses. The system provides each page of memory when it is first used.
    for (std::size_t size = std::size_t{1} << 38; !first && size > 0; size /= 2) {
        void* pages = ::mmap(nullptr, size, PROT_READ | PROT_WRITE,
                             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (pages == MAP_FAILED) continue;
        first = next = static_cast<std::byte*>(pages);
        end = first + size;
    }
    in_use = true;
}

void* take(std::size_t size) {
    const int bits = std::bit_width(size + sizeof(Head) - 1);
    Head*& unused = free_blocks[bits];
    if (unused) return std::exchange(unused, unused->next_free) + 1;
    const std::size_t whole = std::size_t{1} << bits;
    if (whole > static_cast<std::size_t>(end - next)) throw std::bad_alloc();
    return new (std::exchange(next, next + whole)) Head{bits, nullptr} + 1;
}

void give_back(void* block) {
    if (block < first || block >= end) return;
    Head* head = static_cast<Head*>(block) - 1;
    head->next_free = std::exchange(free_blocks[head->size_bits], head);
}

}  // namespace quv::platform::fresh_heap
