/*
 * Polls background jobs and delivers their results on the thread that calls it. A job stays in
 * `running_` until `take_results` finds it finished, removes it and calls its `then`. Cancelling
 * only marks a job, so its entry remains until its work has ended.
 */
#include "app/jobs.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace quv {

bool Jobs::running() const {
    return std::ranges::any_of(running_, [](const auto& job) { return !job->given_up; });
}

std::optional<double> Jobs::next_look() const {
    std::optional<double> next;
    for (const auto& job : running_) {
        if (job->given_up) continue;
        const double latest = job->info.window.empty() ? 1 : 0.05;
        // With a window, a job that has run for 0.1 seconds gives 0.02. The lower bound keeps a
        // new job from being polled without pause.
        const double soon = std::clamp(job->info.seconds() / 5, 0.01, latest);
        next = std::min(next.value_or(soon), soon);
    }
    return next;
}

bool Jobs::running(std::string_view label) const {
    return std::ranges::any_of(
        running_, [&](const auto& job) { return !job->given_up && job->info.label == label; });
}

const JobInfo* Jobs::awaited() const {
    const auto found =
        std::ranges::find_if(running_, [](const auto& job) { return !job->info.window.empty(); });
    return found == running_.end() ? nullptr : &(*found)->info;
}

void Jobs::cancel(App& app) {
    const auto found =
        std::ranges::find_if(running_, [](const auto& job) { return !job->info.window.empty(); });
    if (found == running_.end()) return;
    Running& job = **found;
    job.given_up = true;
    // Without a window, `awaited` no longer finds this job, although it is still in the list.
    job.info.window = {};
    // `give_up` may start other jobs, and this job may end meanwhile. So `job` is not used
    // afterwards.
    if (const auto give_up = std::exchange(job.info.give_up, {})) give_up(app);
}

bool Jobs::take_results(App& app) {
    // The `then` function of a job may start another job, which changes the list. So a job leaves
    // the list before its `then` is called.
    for (bool any = false;; any = true) {
        const auto ended =
            std::ranges::find_if(running_, [](const auto& running) { return running->finished(); });
        if (ended == running_.end()) return any;
        // Owning the job here keeps it alive during `then`, after its slot is erased.
        const std::unique_ptr<Running> job = std::move(*ended);
        running_.erase(ended);
        if (!job->given_up) job->hand_over_result(app);
    }
}

void Jobs::finish(App& app, std::string_view label) {
    while (running(label)) {
        // Looks again at once after a delivery, since `then` may have started another job with
        // this label.
        if (!take_results(app)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

// Finished jobs stay in the list, and their `then` functions aren't called here.
bool Jobs::finish_all() const {
    const platform::Instant start = platform::now();
    const auto is_over = [](const auto& job) { return job->finished(); };
    const auto is_left = [&](const auto& job) {
        return is_over(job) || job->given_up || !job->info.window.empty() ||
               platform::Seconds(platform::now() - start).count() > job->info.grace;
    };
    while (!std::ranges::all_of(running_, is_left)) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // A cancelled job that is still working ends the wait but makes this false.
    return std::ranges::all_of(running_, is_over);
}

}  // namespace quv
