#include "app/jobs.h"

#include <algorithm>

namespace quv {

void Jobs::take_results(App& app) {
    // What follows a job may start another one, so each leaves the list first.
    for (;;) {
        const auto ended = std::ranges::find_if(
            running_, [](const auto& running) { return running->state().finished(); });
        if (ended == running_.end()) return;
        const std::unique_ptr<Running> job = std::move(*ended);
        running_.erase(ended);
        job->follow(app);
    }
}

}  // namespace quv
