#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/memory_allowance.h"

namespace quv::platform {

/// How many bytes programs can still take before the system runs short.
std::size_t free_memory();

/// How many bytes the machine has, or the part of it that programs here may use.
std::size_t whole_memory();

/// The system grants more memory than it has, and then ends the program. While one of
/// these lives, its thread and those that help it get a std::bad_alloc instead when they
/// ask for more than is free. Edits, zooms and jobs begin with one. Some memory is kept
/// back for cleaning up after them, which works without a limit. Work that takes some hundred
/// megabytes leaves a sixteenth of the machine alone and doesn't count on swap; whoever takes
/// less goes on while other programs need nearly all.
class MemoryLimit {
  public:
    /// Saving a drawing may take nearly all of what edits have to leave alone.
    enum class For { Work, Saving };
    /// `taken` is what the same work holds already.
    explicit MemoryLimit(For purpose = For::Work, std::size_t taken = 0);

  private:
    MemoryAllowance allowance_;
    UnderAllowance under_{&allowance_};
};
inline constexpr std::string_view not_enough_memory = "There is not enough memory for this.";

/// For a large request whose size is known before it begins: throws a std::bad_alloc
/// at once when it would come later.
void expect_memory(std::size_t bytes);

/// What `operator new` asks before it hands out a larger block.
void take_memory(std::size_t bytes);

/// From now on the system says that so much is free; for tests.
void pretend_free_memory(std::optional<std::size_t> bytes);

/// Gives the system back what is left of large values that have been destroyed.
void return_memory();

}  // namespace quv::platform
