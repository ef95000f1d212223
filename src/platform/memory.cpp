#include "platform/memory.h"

#include <malloc.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <new>
#include <string>

namespace quv::platform {
namespace {

/// Smaller requests need no look at the whole system.
constexpr std::size_t large = 16 << 20;

constexpr std::size_t nobody_pretends = ~std::size_t{0};
std::atomic<std::size_t> pretended = nobody_pretends;

/// On all threads together; the thread of the window counts its own, since what it
/// shows must go on while a job is at its limit.
std::atomic<int> works = 0, savings = 0;
thread_local int own = 0;

/// What blocks have taken since the last look: many together are a large request, too.
std::atomic<std::size_t> unnoticed = 0;

bool is_window_thread() { return ::getpid() == ::syscall(SYS_gettid); }

bool limited() { return works + savings > 0 && (own > 0 || !is_window_thread()); }

std::size_t kept_back() {
    constexpr std::size_t last = 64 << 20;
    return works > 0 ? whole_memory() / 16 : last;
}

}  // namespace

MemoryLimit::MemoryLimit(For purpose) : purpose_(purpose) {
    // Small edits go on when memory is short, however many there are.
    if (works + savings == 0) unnoticed = 0;
    ++own;
    ++(purpose_ == For::Work ? works : savings);
}
MemoryLimit::~MemoryLimit() {
    --own;
    --(purpose_ == For::Work ? works : savings);
}

void expect_memory(std::size_t bytes) {
    if (bytes >= large && free_memory() < bytes + kept_back()) throw std::bad_alloc();
}

void take_memory(std::size_t bytes) {
    if (!limited()) return;
    const std::size_t taken = unnoticed.fetch_add(bytes, std::memory_order_relaxed) + bytes;
    if (taken < large) return;
    unnoticed = 0;
    expect_memory(taken);
}

void pretend_free_memory(std::optional<std::size_t> bytes) {
    pretended = bytes.value_or(nobody_pretends);
}

std::size_t free_memory() {
    if (pretended != nobody_pretends) return pretended;
    std::ifstream facts("/proc/meminfo");
    std::string name, unit;
    std::size_t kilobytes = 0;
    while (facts >> name >> kilobytes) {
        if (name == "MemAvailable:") return kilobytes * 1024;
        std::getline(facts, unit);
    }
    const long pages = ::sysconf(_SC_AVPHYS_PAGES), size = ::sysconf(_SC_PAGESIZE);
    return static_cast<std::size_t>(pages) * static_cast<std::size_t>(size);
}

std::size_t whole_memory() {
    const long pages = ::sysconf(_SC_PHYS_PAGES), size = ::sysconf(_SC_PAGESIZE);
    return static_cast<std::size_t>(pages) * static_cast<std::size_t>(size);
}

void return_memory() { ::malloc_trim(0); }

}  // namespace quv::platform
