#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

#include "commands/command.h"

namespace quv {

/// Lets `work` run on another thread, while the command waits for its result as it
/// waits for a point:
///
///     auto read = [file] { return platform::read_file(file); };
///     const Result<std::string> bytes = co_await in_background("Reading file", read);
///
/// `work` owns what it uses, since the user may cancel the command.
template <class Work>
Talk<std::invoke_result_t<Work&>> in_background(const char* label, Work& work) {
    const auto result = std::make_shared<std::optional<std::invoke_result_t<Work&>>>();
    Prompt wait = ask::background(label, [work, result] { *result = work(); });
    co_await wait;
    co_return std::move(**result);
}

/// The same for what may also be little: that is done at once.
template <class Work>
Talk<std::invoke_result_t<Work&>> work_out(const char* label, std::size_t objects, Work& work) {
    constexpr std::size_t at_once = 50'000;
    if (objects <= at_once) co_return work();
    auto result = co_await in_background(label, work);
    co_return result;
}

}  // namespace quv
