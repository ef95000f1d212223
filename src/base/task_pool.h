#pragma once

namespace quv::tasks {

/// Begins all threads of the task pool. Later the system may refuse some, and the pool would end
/// the program then; what it refuses now, the pool does without.
void begin_pool();

}  // namespace quv::tasks
