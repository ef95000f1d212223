#pragma once

#include <cstddef>

// A heap for the process that saves drawings after a crash. The usual heap may be damaged then, or
// locked by a thread that no longer exists.
namespace quv::platform::fresh_heap {

/// Makes `new` and `delete` use a new heap, because the old one may be damaged. `delete` does
/// nothing for a block of the old heap. Only for a process with a single thread.
void begin();
inline bool in_use = false;

void* take(std::size_t size);
void give_back(void* block);

}  // namespace quv::platform::fresh_heap
