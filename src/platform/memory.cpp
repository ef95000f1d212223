#include "platform/memory.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <limits>
#include <mutex>
#include <new>
#include <string>

#include "platform/memory_reclaimer.h"

namespace quv::platform {
namespace {

/// Size of the requests for which the free memory is checked, in bytes. Smaller requests are added
/// up until they reach this size, because each check reads several files of the system.
constexpr std::size_t large = 16 << 20;

/// `least_free` is the number of bytes that must always stay free, even while a drawing is being
/// saved. `for_cleaning` is the number of bytes that all work except saving must leave free, even
/// if the work takes little memory itself. The program needs this memory to clean up and save after
/// a failure.
constexpr std::size_t least_free = 64 << 20, for_cleaning = 128 << 20;

/// Work that takes more bytes than this must leave a part of the machine's memory to other
/// programs.
constexpr std::size_t very_much = 512 << 20;

constexpr std::size_t without_end = std::numeric_limits<std::size_t>::max();
std::atomic<std::size_t> pretended = without_end;

std::size_t difference(std::size_t a, std::size_t b) { return a > b ? a - b : 0; }
std::size_t sum(std::size_t a, std::size_t b) { return a > without_end - b ? without_end : a + b; }

/// Returns the number behind a name in one of the system's lists, such as "MemAvailable:" in
/// /proc/meminfo.
std::optional<std::size_t> listed_number(const std::filesystem::path& list,
                                         std::string_view wanted) {
    std::ifstream numbers(list);
    std::string name, rest;
    for (std::size_t number = 0; numbers >> name >> number; std::getline(numbers, rest)) {
        if (name == wanted) return number;
    }
    return {};
}

std::size_t number_in(const std::filesystem::path& file, std::size_t otherwise) {
    std::size_t number = 0;
    return std::ifstream(file) >> number ? number : otherwise;
}

/// How many bytes of memory there are, and how many of them are free, without and with swap.
struct Room {
    std::size_t whole, free, free_with_swap;
    void narrow(Room other) {
        whole = std::min(whole, other.whole);
        free = std::min(free, other.free);
        free_with_swap = std::min(free_with_swap, other.free_with_swap);
    }
};
constexpr Room unlimited{without_end, without_end, without_end};

/// Returns how much memory the whole machine has, and how much of it is free.
Room of_system() {
    const auto page = static_cast<std::size_t>(::sysconf(_SC_PAGESIZE));
    const auto whole = static_cast<std::size_t>(::sysconf(_SC_PHYS_PAGES)) * page;
    const auto kilobytes = listed_number("/proc/meminfo", "MemAvailable:");
    const std::size_t free = kilobytes
                                 ? *kilobytes * 1024
                                 : static_cast<std::size_t>(::sysconf(_SC_AVPHYS_PAGES)) * page;
    return {whole, free, free + listed_number("/proc/meminfo", "SwapFree:").value_or(0) * 1024};
}

/// Returns how much memory the control groups of this program may use, and how much of it is free.
/// A session, a service or a container can have a limit.
Room of_groups() {
    namespace fs = std::filesystem;
    Room room = unlimited;
    std::ifstream groups("/proc/self/cgroup");
    std::string group;
    while (std::getline(groups, group) && !group.starts_with("0::/")) {
    }
    if (!groups) return room;
    const fs::path top = "/sys/fs/cgroup";
    for (fs::path at = top / group.substr(4);; at = at.parent_path()) {
        const std::size_t limit = number_in(at / "memory.max", without_end);  // "max" if unlimited
        if (limit != without_end) {
            // The system keeps the content of files in memory. Files that were not read lately
            // count as free memory, since the system drops them when it needs room.
            const std::size_t taken =
                difference(number_in(at / "memory.current", 0),
                           listed_number(at / "memory.stat", "inactive_file").value_or(0));
            const std::size_t free = difference(limit, taken);
            const std::size_t swap = difference(number_in(at / "memory.swap.max", without_end),
                                                number_in(at / "memory.swap.current", 0));
            room.narrow({limit, free, sum(free, swap)});
        }
        if (at == top || !at.has_relative_path()) return room;
    }
}

/// Returns how much memory this program may use by its own limit ("ulimit -v"), and how much of it
/// is free.
Room of_process() {
    rlimit limit{};
    if (::getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) {
        return unlimited;
    }
    const auto page = static_cast<std::size_t>(::sysconf(_SC_PAGESIZE));
    const std::size_t free = difference(limit.rlim_cur, number_in("/proc/self/statm", 0) * page);
    return {limit.rlim_cur, free, free};
}

Room room() {
    Room all = of_system();
    all.narrow(of_groups());
    all.narrow(of_process());
    if (pretended != without_end) all.free = all.free_with_swap = pretended;
    return all;
}

}  // namespace

MemoryLimit::MemoryLimit(For purpose, std::size_t taken) {
    allowance_.taken = taken;
    allowance_.kept_back =
        purpose == For::Saving ? least_free : std::max(whole_memory() / 16, least_free);
}

namespace {

/// The `MemoryReclaimer` that is asked to free memory when a request can't be met, and the mutex
/// that protects the pointer to it.
struct {
    std::mutex mutex;
    MemoryReclaimer* reclaimer = nullptr;
} active;

/// Returns how many bytes are missing for a request; 0 if there is enough free memory.
std::size_t missing_for(std::size_t bytes, const MemoryAllowance* allowance) {
    const std::size_t kept_back = allowance ? allowance->kept_back : least_free;
    const std::size_t before = allowance ? allowance->taken.load() : 0;
    const Room now = room();
    return sum(before, bytes) > very_much
               ? difference(sum(bytes, kept_back), now.free)
               : difference(bytes + std::min(kept_back, for_cleaning), now.free_with_swap);
}

}  // namespace

MemoryReclaimer::MemoryReclaimer(Free free) : free_(std::move(free)) {
    const std::lock_guard lock(active.mutex);
    around_ = std::exchange(active.reclaimer, this);
}

MemoryReclaimer::~MemoryReclaimer() {
    const std::lock_guard lock(active.mutex);
    active.reclaimer = around_;
}

bool MemoryReclaimer::make_room_for(std::size_t bytes) {
    const std::lock_guard lock(active.mutex);
    MemoryReclaimer* reclaimer = active.reclaimer;
    if (!reclaimer || reclaimer->serves_ != memory_allowance) return false;
    const UnderAllowance none(nullptr);  // freeing memory may need some memory, so no limit applies
    const auto missing = [&] {
        return difference(missing_for(bytes, reclaimer->serves_), reclaimer->recovered_);
    };
    if (missing() > 0) {
        const std::size_t free = room().free, freed = reclaimer->free_(missing());
        reclaimer->recovered_ += difference(freed, difference(room().free, free));
    }
    return missing() == 0;
}

void MemoryReclaimer::note_taken(std::size_t bytes) {
    const std::lock_guard lock(active.mutex);
    MemoryReclaimer* reclaimer = active.reclaimer;
    if (reclaimer && reclaimer->serves_ == memory_allowance)
        reclaimer->recovered_ = difference(reclaimer->recovered_, bytes);
}

void expect_memory(std::size_t bytes) {
    if (bytes < large || missing_for(bytes, memory_allowance) == 0) return;
    if (!MemoryReclaimer::make_room_for(bytes)) throw std::bad_alloc();
}

void take_memory(std::size_t bytes) {
    if (!memory_allowance) return;
    std::atomic<std::size_t>& unnoticed = memory_allowance->unnoticed;
    const std::size_t taken = unnoticed.fetch_add(bytes, std::memory_order_relaxed) + bytes;
    if (taken < large) return;
    unnoticed = 0;
    expect_memory(taken);
    MemoryReclaimer::note_taken(taken);
    memory_allowance->taken += taken;
}

void pretend_free_memory(std::optional<std::size_t> bytes) {
    pretended = bytes.value_or(without_end);
}

std::size_t free_memory() { return room().free; }

std::size_t whole_memory() {
    static const std::size_t whole = room().whole;
    return whole;
}

}  // namespace quv::platform
