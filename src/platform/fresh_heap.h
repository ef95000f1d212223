#pragma once

#include <cstddef>

// Memory for the last work of a process whose heap may be broken, or locked by a thread
// that is no longer there.
namespace quv::platform::fresh_heap {

/// From now on this process, which has only one thread, gets its memory from pages that
/// nobody has touched. What it frees of the old heap just stays.
void begin();
inline bool in_use = false;

void* take(std::size_t size);
void give_back(void* block);

}  // namespace quv::platform::fresh_heap
