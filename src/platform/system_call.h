#pragma once

#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <functional>
#include <string>
#include <utility>

#include "base/result.h"

// Helpers for the system's own functions, which return -1 and set errno.
namespace quv::platform {

/// How many file operations are left until one fails; 0 lets all of them through.
inline std::atomic<int> operations_until_failure{0};
inline std::atomic<int> error_of_failure{EIO};
/// As disks in the network do when their answer is lost.
inline std::atomic<bool> does_what_it_reports_as_failed{false};
/// In place of the failure.
inline std::function<void()> at_held_operation;

/// Every operation that changes files goes through here, so that tests can let
/// each of them fail once.
template <class Operation>
int attempt(const Operation& operation) {
    if (operations_until_failure.load() > 0 && --operations_until_failure == 0) {
        if (!at_held_operation) {
            if (does_what_it_reports_as_failed) operation();
            errno = error_of_failure;
            return -1;
        }
        std::exchange(at_held_operation, {})();
    }
    int result;
    do {
        result = static_cast<int>(operation());
    } while (result == -1 && errno == EINTR);
    return result;
}

/// What disks in the network mostly can't do. Tests take it away from the others, too.
struct DiskAbilities {
    bool exchange = true;  // files that change places, and moves that replace nothing
    bool link = true;      // a second name for a file
    bool lock = true;
};
inline DiskAbilities disks_can;

/// So long somebody else may take to replace the same file. Tests have less patience.
inline std::chrono::milliseconds longest_wait{1000};

inline int lock(int file, int how) {
    if (disks_can.lock) return ::flock(file, how);
    errno = ENOLCK;
    return -1;
}

inline Failure system_failure(int error = errno) { return {std::strerror(error)}; }

/// An open file that closes itself.
class Descriptor {
  public:
    explicit Descriptor(int number = -1) : number_(number) {}
    Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor() {
        if (number_ >= 0) ::close(number_);
    }
    int get() const { return number_; }
    int release() { return std::exchange(number_, -1); }
    explicit operator bool() const { return number_ >= 0; }

  private:
    int number_;
};

}  // namespace quv::platform
