#pragma once

namespace quv::tasks {

/// Starts all threads of the task pool. To be called when the program starts: if the system refused
/// a thread to the pool later, the program would end. The pool does without the threads that the
/// system refuses now.
void begin_pool();

}  // namespace quv::tasks
