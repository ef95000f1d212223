#include "platform/memory.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>
#include <string>

namespace quv::platform {

std::size_t free_memory() {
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
