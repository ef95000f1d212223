#pragma once

#include <cstddef>

namespace quv::platform {

/// How many bytes programs can still take before the system runs short. The system
/// grants more than it has and then ends somebody, so large requests ask first.
std::size_t free_memory();

/// How many bytes the machine has.
std::size_t whole_memory();

/// Gives the system back what is left of large values that have been destroyed.
void return_memory();

}  // namespace quv::platform
