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

// Helpers for functions of the operating system, which return -1 and set errno after an error.
// Tests can make these functions fail.
namespace quv::platform {

/// For tests: how many file operations there are until one fails. 1 stands for the next one, 0 lets
/// none fail.
inline std::atomic<int> operations_until_failure{0};
inline std::atomic<int> error_of_failure{EIO};
/// For tests: whether the operation that reports an error is carried out all the same. This
/// imitates a network disk that does what it is told, but whose answer is lost.
inline std::atomic<bool> does_what_it_reports_as_failed{false};
/// For tests: a function that is called once, just before the operation that
/// `operations_until_failure` selects. This operation is then carried out as usual, instead of
/// failing.
inline std::function<void()> at_held_operation;

/// Calls a function of the system, and repeats the call if a signal has interrupted it. The steps
/// of a save go through here, so that tests can make each of them fail.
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

/// What a disk can do. Many network disks lack some of these abilities. Tests switch abilities off
/// to imitate such a disk.
struct DiskAbilities {
    /// Whether two files can exchange their names in one step, and a move can refuse to replace a
    /// file.
    bool exchange = true;
    bool link = true;  // whether a file can have a second name (a hard link)
    /// Whether files can be locked.
    bool lock = true;
};
inline DiskAbilities disks_can;

/// How long a save waits while another program replaces the same file. Tests make this shorter.
inline std::chrono::milliseconds longest_wait{1000};

inline int lock(int file, int how) {
    if (disks_can.lock) return ::flock(file, how);
    errno = ENOLCK;
    return -1;
}

inline Failure system_failure(int error = errno) { return {std::strerror(error)}; }

/// An open file that the destructor closes.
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
