#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "base/thread.h"

// Background jobs: one label, one result, polled by the frame and never awaited.
namespace quv {

/// What every job offers to whoever lists them.
class AnyJob {
  public:
    virtual ~AnyJob() = default;
    const std::string& label() const { return label_; }
    /// The worker has ended, with a result or without one.
    bool finished() const { return finished_.load(std::memory_order_acquire); }

  protected:
    explicit AnyJob(std::string label) : label_(std::move(label)) {}
    /// Within a `catch`: what has been thrown, for the log.
    void note_failure() const;
    std::string label_;
    std::atomic<bool> finished_{false};
};

/// Work on a thread of its own. A worker that throws, or cannot start, ends
/// without a result; that is a message to the user and never the end of the
/// program. Dropping the job waits for the worker.
template <class T>
class Job : public AnyJob {
  public:
    Job(std::string label, std::function<T()> work) : AnyJob(std::move(label)) {
        try {
            thread_ = start_thread([this, work = std::move(work)] {
                try {
                    result_.emplace(work());
                } catch (...) {
                    note_failure();
                }
                finished_.store(true, std::memory_order_release);
            });
        } catch (...) {
            note_failure();
            finished_.store(true, std::memory_order_release);
        }
    }
    ~Job() override {
        if (thread_.joinable()) thread_.join();
    }

    /// Once `finished`: the result, or nothing when the worker gave none.
    std::optional<T> take() {
        if (thread_.joinable()) thread_.join();
        return std::exchange(result_, std::nullopt);
    }

  private:
    std::thread thread_;
    std::optional<T> result_;
};

}  // namespace quv
