#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/job.h"

namespace quv {

class App;

/// The background work of the App: each job with what follows it. The frame
/// looks for results and never waits for one.
class Jobs {
  public:
    /// `work` runs on a thread of its own and owns all that it uses; `then` runs
    /// on the UI thread, without a result when the worker gave none.
    template <class T>
    void start(std::string label, std::function<T()> work,
               std::function<void(App&, std::optional<T>)> then) {
        struct Entry final : Running {
            Job<T> job;
            std::function<void(App&, std::optional<T>)> then;
            Entry(std::string label, std::function<T()> work,
                  std::function<void(App&, std::optional<T>)> next)
                : job(std::move(label), std::move(work)), then(std::move(next)) {}
            const AnyJob& state() const override { return job; }
            void follow(App& app) override { then(app, job.take()); }
        };
        running_.push_back(
            std::make_unique<Entry>(std::move(label), std::move(work), std::move(then)));
    }

    bool running() const { return !running_.empty(); }
    /// What the oldest job does, for the user.
    std::string label() const {
        return running() ? running_.front()->state().label() : std::string();
    }
    /// Carries out what follows the jobs that have ended.
    void take_results(App& app);

  private:
    struct Running {
        virtual ~Running() = default;
        virtual const AnyJob& state() const = 0;
        virtual void follow(App& app) = 0;
    };
    std::vector<std::unique_ptr<Running>> running_;
};

}  // namespace quv
