#pragma once

#include <string>
#include <utility>
#include <variant>

namespace quv {

/// Why something failed, as one sentence for the user.
struct Failure {
    std::string reason;
};

/// What an operation returns: a value, or the reason why it has failed.
template <class T>
class [[nodiscard]] Result {
  public:
    Result(T value) : state_(std::move(value)) {}
    Result(Failure failure) : state_(std::move(failure)) {}

    explicit operator bool() const { return state_.index() == 0; }
    T& operator*() { return std::get<0>(state_); }
    const T& operator*() const { return std::get<0>(state_); }
    T* operator->() { return &std::get<0>(state_); }
    const T* operator->() const { return &std::get<0>(state_); }
    const Failure& failure() const { return std::get<1>(state_); }
    const std::string& reason() const { return failure().reason; }

  private:
    std::variant<T, Failure> state_;
};

struct Nothing {};
/// The result of an operation that returns no value. It ends with `return Done{};` or `return
/// Failure{"…"};`.
using Done = Nothing;
using Outcome = Result<Done>;

}  // namespace quv
