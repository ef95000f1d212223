#pragma once

namespace quv::tasks {

/// Starts all threads of the task pool. To be called when the program starts. Finds out how many
/// threads the system allows, and limits the pool to this number. Without the limit, the pool would
/// start its threads only when it needs them, and end the program if the system refused one.
void begin_pool();

}  // namespace quv::tasks
