#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <new>

#include "platform/fresh_heap.h"
#include "platform/memory.h"

// Fresh pages are what large drawings wait for most, and a huge page costs as much
// as a small one. The system gives them to blocks that ask for them.
namespace {

constexpr std::size_t small = 1 << 18, large = 1 << 20, huge_page = 2 << 20;

/// The C library would raise it after the first large block, and take the next ones from the heaps
/// of the threads, whose gaps it doesn't fill again.
[[maybe_unused]] const int fixed_threshold = ::mallopt(M_MMAP_THRESHOLD, large);

void* large_block(std::size_t size) {
    void* block = nullptr;
    if (::posix_memalign(&block, huge_page, size) != 0) return nullptr;
    ::madvise(block, size, MADV_HUGEPAGE);
    return block;
}

/// Blocks that are too small to ask for huge pages themselves, such as the pages of a
/// drawing's objects: four share one. They come from addresses of their own.
class Quarters {
  public:
    static constexpr std::size_t size = huge_page / 4;

    /// Null when there are no more.
    void* take() {
        std::unique_lock lock(mutex_);
        if (!begin_ && !reserve()) return nullptr;
        const auto some = std::ranges::find_if(free_, [](std::uint64_t bits) { return bits != 0; });
        if (some == free_.end()) return take_from_new_page(lock);
        const auto bit = static_cast<std::size_t>(std::countr_zero(*some));
        *some &= *some - 1;
        --free_count_;
        return begin_ + (static_cast<std::size_t>(some - free_.begin()) * 64 + bit) * size;
    }

    bool hold(const void* block) const {
        const auto begin = reinterpret_cast<std::uintptr_t>(begin_.load(std::memory_order_relaxed));
        return begin != 0 && reinterpret_cast<std::uintptr_t>(block) - begin < range;
    }

    void give_back(void* block) {
        const std::lock_guard lock(mutex_);
        const auto number = static_cast<std::size_t>(static_cast<char*>(block) - begin_) / size;
        free_[number / 64] |= std::uint64_t{1} << number % 64;
        ++free_count_;
        if (free_count_ > most_free && is_free(number / 4)) return_page(number / 4);
    }

    void return_free_pages() {
        const std::lock_guard lock(mutex_);
        for (std::size_t page = 0; page < is_here_.size(); ++page) {
            if (is_free(page)) return_page(page);
        }
    }

  private:
    static constexpr std::size_t range = std::size_t{64} << 30;
    /// So many stay, since lists that come and go would ask for them again.
    static constexpr std::size_t most_free = (64 << 20) / size;

    bool reserve() {
        // Where addresses are limited, others need them.
        rlimit limit{};
        if (::getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur != RLIM_INFINITY) return false;
        void* room = ::mmap(nullptr, range + huge_page, PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (room == MAP_FAILED) return false;
        ::madvise(room, range + huge_page, MADV_HUGEPAGE);
        const std::size_t over = reinterpret_cast<std::uintptr_t>(room) % huge_page;
        begin_ = static_cast<char*>(room) + (huge_page - over);
        return true;
    }

    void* take_from_new_page(std::unique_lock<std::mutex>& lock) {
        const auto page =
            static_cast<std::size_t>(std::ranges::find(is_here_, false) - is_here_.begin());
        if (page == is_here_.size()) return nullptr;
        is_here_[page] = true;
        // The system clears a whole page for each thread that touches it before it is
        // there, so the others hear of it only then.
        lock.unlock();
        char* block = begin_ + page * huge_page;
        *static_cast<volatile char*>(block) = 0;
        lock.lock();
        free_[page / 16] |= quarters_of(page) & (quarters_of(page) << 1);
        free_count_ += 3;
        return block;
    }

    static std::uint64_t quarters_of(std::size_t page) {
        return std::uint64_t{0b1111} << page % 16 * 4;
    }
    bool is_free(std::size_t page) const { return (~free_[page / 16] & quarters_of(page)) == 0; }
    void return_page(std::size_t page) {
        ::madvise(begin_ + page * huge_page, huge_page, MADV_DONTNEED);
        free_[page / 16] &= ~quarters_of(page);
        free_count_ -= 4;
        is_here_[page] = false;
    }

    std::mutex mutex_;
    std::atomic<char*> begin_ = nullptr;
    std::array<bool, range / huge_page> is_here_{};        // pages that the system has given
    std::array<std::uint64_t, range / size / 64> free_{};  // a bit for each quarter of these
    std::size_t free_count_ = 0;
};
constinit Quarters quarters;

void* block_of(std::size_t size) {
    if (size >= large) return large_block(size);
#ifndef QUVCAD_SANITIZE  // the sanitizers watch only blocks of their own
    if (size > small && size <= Quarters::size) {
        if (void* block = quarters.take()) return block;
    }
#endif
    return std::malloc(std::max<std::size_t>(size, 1));
}

}  // namespace

void* operator new(std::size_t size) {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::take(size);
    if (size > small) quv::platform::take_memory(size);
    for (;;) {
        if (void* block = block_of(size)) return block;
        const std::new_handler make_room = std::get_new_handler();
        if (!make_room) throw std::bad_alloc();
        make_room();
    }
}
// As in the standard library; the sanitizers bring one that takes blocks of their own.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    try {
        return operator new(size);
    } catch (...) {
        return nullptr;
    }
}
void operator delete(void* block) noexcept {
    if (quv::platform::fresh_heap::in_use) return quv::platform::fresh_heap::give_back(block);
    if (quarters.hold(block)) return quarters.give_back(block);
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept { operator delete(block); }

void quv::platform::return_memory() {
    quarters.return_free_pages();
    ::malloc_trim(0);
}
