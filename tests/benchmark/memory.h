/*
 * Reads the resident memory of the running process from Linux's /proc: 2048 kB gives 2, a missing
 * entry 0.
 */
#pragma once

#include <fstream>
#include <string>

namespace quv {

inline double megabytes_in_use() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "VmRSS:" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

}  // namespace quv
