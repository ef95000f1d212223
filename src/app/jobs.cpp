#include "app/jobs.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace quv {

bool Jobs::running(std::string_view label) const {
    return std::ranges::any_of(running_, [&](const auto& job) { return job->info.label == label; });
}

const JobInfo* Jobs::awaited() const {
    const auto found =
        std::ranges::find_if(running_, [](const auto& job) { return !job->info.window.empty(); });
    return found == running_.end() ? nullptr : &(*found)->info;
}

void Jobs::stop_waiting() {
    for (const auto& job : running_) {
        if (job->info.of_command) job->info.window = {};
    }
}

bool Jobs::take_results(App& app) {
    // What follows a job may start another one, so each leaves the list first.
    for (bool any = false;; any = true) {
        const auto ended =
            std::ranges::find_if(running_, [](const auto& running) { return running->finished(); });
        if (ended == running_.end()) return any;
        const std::unique_ptr<Running> job = std::move(*ended);
        running_.erase(ended);
        job->follow(app);
    }
}

void Jobs::finish(App& app, std::string_view label) {
    while (running(label)) {
        if (!take_results(app)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace quv
