#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "base/thread.h"

// Work in the background, such as reading a file. The user interface asks in each frame whether a
// job has finished, and never waits for one.
namespace quv {

/// The part of a job that doesn't depend on the type of its result.
class AnyJob {
  public:
    virtual ~AnyJob() = default;
    const std::string& label() const { return label_; }
    /// Whether the work has ended, with a result or without one.
    bool finished() const { return finished_.load(std::memory_order_acquire); }

  protected:
    explicit AnyJob(std::string label) : label_(std::move(label)) {}
    /// Writes the current exception to the log. To be called inside a `catch` block.
    void note_failure() const;
    std::string label_;
    std::atomic<bool> finished_{false};
};

/// Calls a function on a thread of its own and keeps its result. If the function throws, or if no
/// thread can start, the job finishes without a result, and the program goes on. The destructor
/// waits for the function to end.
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

    /// Returns the result, or nothing if the function has thrown. Waits unless the job has
    /// `finished`.
    std::optional<T> take() {
        if (thread_.joinable()) thread_.join();
        return std::exchange(result_, std::nullopt);
    }

  private:
    std::thread thread_;
    std::optional<T> result_;
};

}  // namespace quv
