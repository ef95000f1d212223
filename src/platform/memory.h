#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/memory_allowance.h"

namespace quv::platform {

/// Returns how many bytes programs can still take before the system runs short of memory.
std::size_t free_memory();

/// Returns how many bytes of memory the machine has, or the part of it that this program may use.
std::size_t whole_memory();

/// As long as a `MemoryLimit` exists, requests for memory fail with std::bad_alloc if there is not
/// enough free memory. Without a `MemoryLimit`, the system grants more memory than it has, and
/// later ends the program. So edits, zooms and jobs begin by making a `MemoryLimit`. It applies to
/// the thread that has made it, and to all threads that help with the work.
///
/// Some memory always stays free, so that the program can clean up after a failed request. The
/// limit doesn't apply to this cleaning up. Work that takes more than 512 MB must also leave a
/// sixteenth of the machine's memory to other programs, and can't count on swap.
class MemoryLimit {
  public:
    /// What the memory is for. Saving a drawing may take nearly all free memory, and other work
    /// must leave a part of it free.
    enum class For { Work, Saving };
    /// `taken` is the number of bytes that earlier steps of the same work have taken. They count as
    /// if this step had taken them.
    explicit MemoryLimit(For purpose = For::Work, std::size_t taken = 0);

  private:
    MemoryAllowance allowance_;
    UnderAllowance under_{&allowance_};
};
inline constexpr std::string_view not_enough_memory = "There is not enough memory for this.";

/// Throws std::bad_alloc if there is not enough free memory for a request. To be called before long
/// work whose size is known, so that it fails at once and not in the middle.
void expect_memory(std::size_t bytes);

/// Counts a block of memory as taken under this thread's `MemoryLimit`, but doesn't allocate it.
/// `operator new` calls this function before it allocates more than 256 KB. Throws std::bad_alloc
/// if there is not enough free memory.
void take_memory(std::size_t bytes);

/// For tests: makes the system seem to have this many bytes of free memory. Without a number, the
/// real free memory counts again.
void pretend_free_memory(std::optional<std::size_t> bytes);

/// Gives the memory of destroyed values back to the system. The C library would keep some of it.
void return_memory();

}  // namespace quv::platform
