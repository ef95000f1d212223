#pragma once

#include <coroutine>
#include <exception>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "commands/prompt.h"

// The coroutine types behind conversations. They let a conversation wait for the user's answers,
// and for other conversations that it calls. `command.h` explains how to write a conversation.
namespace quv {

class Answer;
struct StepContext;

/// The state of a running command. Its parts are coroutines that call one another, like functions
/// on a stack. The last part runs or waits for the user. Every other part waits until the part that
/// it has called ends.
struct Dialogue {
    std::vector<std::coroutine_handle<>> parts;
    const Prompt* asked = nullptr;
    StepContext* here = nullptr;
    CommandInput input;
    bool enter = false;  // true after Enter, also if Enter chose a default value
    std::string refusal;
    /// An exception that one of the coroutines has thrown. `unhandled_exception` stores the
    /// exception here, and `go_on` throws it again. If the exception left the coroutine directly,
    /// different compilers would leave the coroutine in different states.
    std::exception_ptr exception;

    Dialogue() = default;
    Dialogue(const Dialogue&) = delete;
    ~Dialogue() { end(); }
    /// Runs the coroutines in `parts` until one of them asks the user, or all have ended.
    void go_on();
    void end();
};

/// Awaiter for a prompt: suspends the command until the user answers.
struct Waiting {
    Dialogue& dialogue;
    const Prompt& asked;
    bool await_ready() const noexcept { return false; }
    void await_suspend(std::coroutine_handle<>) const noexcept {}
    Answer await_resume() const;
};

/// A coroutine that asks the user: a command, or a part of a command that may return a result. A
/// part begins to run when it is awaited. A command begins when its `Command` is constructed.
///
/// `Talk` has no destructor, because g++ 12 would call the destructor twice. `Dialogue` and
/// `Listening` destroy the coroutines instead.
template <class Result = void>
struct [[nodiscard]] Talk {
    struct Promise;
    std::coroutine_handle<Promise> part;
};
using Conversation = Talk<>;

/// Awaiter for a coroutine that is a part of a command: suspends the caller until this part has
/// ended.
template <class Result>
struct Listening {
    std::coroutine_handle<typename Talk<Result>::Promise> part;
    bool await_ready() const noexcept { return false; }
    void await_suspend(std::coroutine_handle<>) const noexcept {}
    Result await_resume() const;
};

struct Speaker {
    Dialogue* dialogue = nullptr;

    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void unhandled_exception() noexcept { dialogue->exception = std::current_exception(); }
    Waiting await_transform(const Prompt& next) {
        dialogue->asked = &next;
        return {*dialogue, next};
    }
    void await_transform(const Prompt&&) = delete;  // a temporary prompt doesn't compile
    template <class Result>
    Listening<Result> await_transform(Talk<Result> other) {
        other.part.promise().dialogue = dialogue;
        dialogue->parts.push_back(other.part);
        return {other.part};
    }
};

template <class Result>
struct Talk<Result>::Promise : Speaker {
    std::optional<Result> result;
    Talk get_return_object() { return {std::coroutine_handle<Promise>::from_promise(*this)}; }
    void return_value(Result value) { result = std::move(value); }
    Result take_result() { return std::move(*result); }
};
template <>
struct Talk<>::Promise : Speaker {
    Talk get_return_object() { return {std::coroutine_handle<Promise>::from_promise(*this)}; }
    void return_void() {}
    void take_result() {}
};

template <class Result>
Result Listening<Result>::await_resume() const {
    struct End {
        decltype(part) ended;
        ~End() { ended.destroy(); }
    } end{part};
    return part.promise().take_result();
}

/// Whether the coroutine of a command may have a parameter of this type. It may not if an argument
/// could be a temporary with a destructor: g++ 12 destroys some temporaries inside a co_await
/// twice.
template <class Parameter>
constexpr bool can_be_awaited_with =
    std::is_lvalue_reference_v<Parameter>
        ? !std::is_const_v<std::remove_reference_t<Parameter>> ||
              std::is_same_v<Parameter, const Document&> ||
              std::is_empty_v<std::remove_reference_t<Parameter>>  // lambda without captures
        : std::is_trivially_destructible_v<Parameter>;

}  // namespace quv

template <class Result, class... Parameters>
struct std::coroutine_traits<quv::Talk<Result>, Parameters...> {
    static_assert((quv::can_be_awaited_with<Parameters> && ...),
                  "A conversation takes plain values (points, numbers, indices) and references "
                  "that are not const: other arguments could be temporaries, and g++ 12 destroys "
                  "those twice inside a co_await.");
    using promise_type = typename quv::Talk<Result>::Promise;
};
