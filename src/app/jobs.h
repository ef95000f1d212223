#pragma once

#include <functional>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/job.h"
#include "base/result.h"
#include "platform/clock.h"
#include "platform/memory.h"

namespace quv {

class App;

/// Describes a job to the user: its name, whether he has to wait for it or can go on working, and
/// whether he can cancel it.
struct JobInfo {
    std::string label;  // what the user reads, such as "Saving drawing"
    /// The title of a window that covers the program until the job has ended. If empty, there is no
    /// window, and the user goes on working.
    std::string_view window = {};
    bool asks_user = false;  // whether the job waits for an answer of the user
    /// Whether the window has a Cancel button from the start. Otherwise the button appears after
    /// `long_wait`.
    bool offers_cancel = false;
    /// Called when the user cancels the job.
    std::function<void(App&)> give_up = {};
    double grace = 2;  // how many seconds the job may still take when the program ends
    platform::Instant start = platform::now();

    /// Seconds until the window of a job shows. Most jobs end earlier, and their windows would only
    /// flash up. Typed input waits for the end of the job in any case.
    static constexpr double patience = 0.25;
    /// Seconds after which the user can cancel any job. The job may never end, for example if a
    /// network disk doesn't answer.
    static constexpr double long_wait = 10;
    double seconds() const { return platform::Seconds(platform::now() - start).count(); }
    bool takes_long() const { return seconds() >= long_wait; }
};

/// The jobs that run in the background. Each frame checks which jobs have ended, without waiting
/// for them, and passes their results to the functions that were given to `start`.
class Jobs {
  public:
    /// Runs `work` on a thread of its own, and then calls `then` on the UI thread with the result.
    /// `work` must own all data that it uses. If `work` throws an exception, `then` is called with
    /// an empty value. If memory runs out, the result is a `Failure`, provided that `T` can be one.
    template <class T>
    void start(JobInfo info, std::function<T()> work,
               std::function<void(App&, std::optional<T>)> then) {
        work = [all = std::move(work)]() -> T {
            try {
                const platform::MemoryLimit limit;
                return all();
            } catch (const std::bad_alloc&) {
                if constexpr (std::is_constructible_v<T, Failure>) {
                    return Failure{std::string(platform::not_enough_memory)};
                } else {
                    throw;
                }
            }
        };
        struct Entry final : Running {
            Job<T> job;
            std::function<void(App&, std::optional<T>)> then;
            Entry(JobInfo known, std::function<T()> work,
                  std::function<void(App&, std::optional<T>)> next)
                : Running(std::move(known)),
                  job(info.label, std::move(work)),
                  then(std::move(next)) {}
            bool finished() const override { return job.finished(); }
            void hand_over_result(App& app) override { then(app, job.take()); }
        };
        running_.push_back(
            std::make_unique<Entry>(std::move(info), std::move(work), std::move(then)));
    }

    /// Whether a job is running. The second form considers only jobs with the given label.
    /// Cancelled jobs don't count.
    bool running() const;
    bool running(std::string_view label) const;
    /// Returns the number of seconds after which the frame should look for results again; nothing
    /// if no job runs. The longer a job has run, the longer this time gets: up to 0.05 seconds if
    /// the user waits for the job, and otherwise up to 1 second.
    std::optional<double> next_look() const;
    /// Returns the job for which the user waits: the one that has a window. Returns null if there
    /// is none.
    const JobInfo* awaited() const;
    /// Cancels the job for which the user waits. Its work may go on, but its result is dropped.
    void cancel(App& app);
    /// Passes the results of all jobs that have ended to their `then` functions (see `start`).
    /// Returns whether any job had ended.
    bool take_results(App& app);
    /// Waits until no job with this label runs. Meanwhile, passes the results of jobs that end to
    /// their `then` functions (see `start`).
    void finish(App& app, std::string_view label);
    /// Waits until the jobs have ended, but for no job longer than its `grace`. To be called before
    /// the program ends. Doesn't wait for cancelled jobs, nor for jobs that cover the program with
    /// a window. Returns false if any job still runs.
    bool finish_all() const;

  private:
    struct Running {
        explicit Running(JobInfo known) : info(std::move(known)) {}
        virtual ~Running() = default;
        virtual bool finished() const = 0;
        virtual void hand_over_result(App& app) = 0;
        JobInfo info;
        bool given_up = false;
    };
    std::vector<std::unique_ptr<Running>> running_;
};

}  // namespace quv
