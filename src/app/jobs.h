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

/// What a job is called, and whether the user waits for it.
struct JobInfo {
    std::string label;  // "Saving drawing"
    /// The title of a window that covers the program until the job has ended.
    /// Without one the user works on meanwhile.
    std::string_view window = {};
    bool asks_user = false;                  // it waits for an answer, however long that takes
    bool offers_cancel = false;              // at once, rather than when it has taken long
    std::function<void(App&)> give_up = {};  // what else happens when the user waits no longer
    double grace = 2;                        // seconds that it gets when the program ends meanwhile
    platform::Instant start = platform::now();

    /// Most jobs are done at once: their window would only flash up, so it shows after this
    /// time. What is typed waits for the end of the job, however long that takes.
    static constexpr double patience = 0.25;
    /// After this time nobody knows whether it will ever end: a disk in the network may have
    /// fallen silent.
    static constexpr double long_wait = 10;
    double seconds() const { return platform::Seconds(platform::now() - start).count(); }
    bool takes_long() const { return seconds() >= long_wait; }
};

/// The background work of the App: each job with what follows it. The frame
/// looks for results and never waits for one.
class Jobs {
  public:
    /// `work` runs on a thread of its own and owns all that it uses; `then` runs
    /// on the UI thread, without a result when the worker gave none. It takes no more
    /// memory than there is; a result that can be a failure says when that wasn't enough.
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
            void follow(App& app) override { then(app, job.take()); }
        };
        running_.push_back(
            std::make_unique<Entry>(std::move(info), std::move(work), std::move(then)));
    }

    bool running() const;
    bool running(std::string_view label) const;
    /// In how many seconds results are to be looked for. Where nobody waits, that gets rarer.
    std::optional<double> next_look() const;
    /// The job that the user waits for; null without one.
    const JobInfo* awaited() const;
    /// The user waits no longer: his job goes on unheard, and nothing follows it.
    void give_up(App& app);
    /// Carries out what follows the jobs that have ended; whether there were any.
    bool take_results(App& app);
    /// Waits until no job of this name runs, and carries out what follows.
    void finish(App& app, std::string_view label);
    /// Before the program ends: lets the work in the background end, too. False when something
    /// goes on for which nobody waits.
    bool finish_all() const;

  private:
    struct Running {
        explicit Running(JobInfo known) : info(std::move(known)) {}
        virtual ~Running() = default;
        virtual bool finished() const = 0;
        virtual void follow(App& app) = 0;
        JobInfo info;
        bool given_up = false;
    };
    std::vector<std::unique_ptr<Running>> running_;
};

}  // namespace quv
